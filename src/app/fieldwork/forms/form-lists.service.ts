import { inject, Service } from '@angular/core';
import type { FormDefinition } from '../../../../server/fieldwork/records';
import { ConfigService } from '../../company/config.service';
import { DataStoreService } from '../../core/data-store.service';
import { HttpService } from '../../core/http.service';
import { type Answer, AskService, isUnclear } from '../../offline/ask.service';

/**
 * Server paths that a form may read: the company's users, tags and catalogue, and the crew's jobs. A form can send what
 * it reads with its answers, and other GET requests may even delete a file or end the session.
 */
const READABLE =
  /^\/(users|tags|estimates\/items|jobs\/staticObjects|jobs\/(agenda|fetch)\/[\d-]+\/[\d-]+)(\?|$)/;

/** The jobs of certain days, which aren't cached here. */
const OF_A_DAY = /^\/jobs\/(agenda|fetch)/;

/** Storage key for a list by its path, with those of the forms' definitions. */
const listKey = (path: string) => `form_list ${path}`;

/** The lists of choices in forms that come from the company's server. */
@Service()
export class FormListsService {
  private readonly ask = inject(AskService);
  private readonly company = inject(ConfigService);
  private readonly http = inject(HttpService);
  private readonly store = inject(DataStoreService);

  /**
   * Asks for a list. Only the company's server may be asked, so no other gets the token. Without its answer, the list is
   * the one that was loaded last.
   */
  async load(address: string): Promise<Answer<unknown>> {
    const path = this.pathOf(address);
    if (!path) return { failure: 'refused' };
    const answer = await this.ask.get(path);
    if (OF_A_DAY.test(path)) return answer;
    if (isUnclear(answer)) {
      const reply = await this.store.getJsonAsync(listKey(path));
      return reply ? { reply } : answer;
    }
    if (answer.failure) await this.store.remove(listKey(path));
    else void this.store.setJson(listKey(path), answer.reply);
    return answer;
  }

  /** Caches the lists of a form that was never opened on this device, so that it can be filled in without network. */
  async prepare({ components }: FormDefinition): Promise<void> {
    for (const [, address] of JSON.stringify(components).matchAll(/"url":"([^"]+)"/g)) {
      const full = address!.replace(/{{\s*form\.properties\.baseUrl\s*}}/, this.company.url());
      const path = this.pathOf(full);
      const isKnown = !path || !!(await this.store.getJsonAsync(listKey(path)));
      if (!isKnown && !OF_A_DAY.test(path)) await this.load(full);
    }
  }

  private pathOf(requested: string): string | undefined {
    // `baseUrl`, which a form's author puts before a path, ends with a slash
    const address = requested.replace(/(\w)\/\//, '$1/');
    const path = address.startsWith(`${this.http.url}/`) && address.slice(this.http.url.length);
    return path && READABLE.test(path) ? path : undefined;
  }
}
