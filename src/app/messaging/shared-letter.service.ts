import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import type { ClashText, MergedCall, Read, SharedRecord } from '../offline/merge/shared-record';
import type { Clash } from '../offline/merge/three-way';
import type { Payload } from '../offline/offline-request';
import {
  changedWords,
  changesSince,
  companyTextIn,
  type LetterBasis,
  type NAMES,
} from './company-text';

/**
 * A message to a client that has waited. The company's text names sums, times and people: if it would be another one now,
 * the user reads the message again before it goes out.
 */
@Service()
export class SharedLetter implements SharedRecord {
  private readonly translate = inject(TranslateService);

  readonly kind = 'decision';
  readonly shape = { fixed: ['template', 'letter'] };

  async read(_: MergedCall, read: Read, [seen]: Payload[]): Promise<Payload | undefined> {
    const { template, letter } = seen as LetterBasis;
    const { data } = await read<{ data?: object }>(template.path, template.body);
    if (!data) return undefined;
    const now = companyTextIn(data);
    return changesSince(seen, now).length ? { ...now, template, letter } : seen;
  }

  describe({ key, mine = {}, theirs = {} }: Clash): ClashText {
    const [before, now] = [mine, theirs].map((text) => text[key] as string | undefined);
    const change = changedWords(key as keyof typeof NAMES, before, now);
    return { ...change, name: this.translate.instant(change.name) };
  }
}
