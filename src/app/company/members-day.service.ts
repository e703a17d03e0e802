import { inject, Service } from '@angular/core';
import { formatDate } from '../core/dates';
import { ConfigService } from './config.service';
import { userName } from '../signin/user-names';
import { UserService } from '../signin/user.service';

/** Names whose hours or expenses something is about, and of which day. */
@Service()
export class MembersDay {
  private readonly config = inject(ConfigService);
  private readonly users = inject(UserService);

  nameOf(member: unknown, date: unknown): string {
    const day = formatDate(this.config, String(date), 'dayMonth');
    return [userName(this.users, member), day].filter(Boolean).join(', ');
  }

  /** The same with the hours, where a call gives them. */
  nameIn({ member, user_id, date, data, login, logout }: Record<string, unknown>): string {
    const hours = { login, logout, ...(data as object | undefined) };
    const times = [hours.login, hours.logout]
      .filter(Boolean)
      .map((time) => formatDate(this.config, String(time), 'time'));
    return [this.nameOf(member ?? user_id, date), times.join(' - ')].filter(Boolean).join(', ');
  }
}
