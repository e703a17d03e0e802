import { computed, Service, signal } from '@angular/core';
import { BehaviorSubject } from 'rxjs';
import { newUser, UserModel } from './user.model';

export type Role = 'estimator' | 'fieldworker' | '';

/** Who is signed in, and who works for the company. */
@Service()
export class UserService {
  private readonly current = signal<UserModel>(newUser());

  readonly user = this.current.asReadonly();
  readonly user$ = new BehaviorSubject<UserModel | null>(null);
  /** The role that the user works in now. */
  readonly role = signal<Role>('');
  readonly isAuthorized = computed(() => this.user().authorized);
  readonly userPicture = signal('');

  new(): UserModel {
    return newUser();
  }

  load(): void {
    return;
  }

  async loadUsers(): Promise<void> {
    return;
  }

  setAuthorizedUser(user: UserModel): void {
    this.current.set({ ...user, authorized: true });
    this.user$.next(this.user());
  }
}
