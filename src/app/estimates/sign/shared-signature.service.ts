import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { base64Of, fetchBytes, readFileAsDataURL } from '../../core/bytes';
import type { ClashText, MergedCall, Read, SharedRecord } from '../../offline/merge/shared-record';
import { changedMembers, type Clash, lackingIn } from '../../offline/merge/three-way';
import type { Payload } from '../../offline/queue/offline-request';
import { ConfigService } from '../../company/config.service';
import { MoneyPipe } from '../../company/format/money.pipe';
import {
  type EstimateModel,
  isSignature,
  type RawEstimate,
} from '../../company/models/estimate.model';
import { fullAddress } from '../../company/models/server-image';
import { UxService } from '../../company/ux.service';
import { signedContent, SIGNED_SHAPE, type SignedContent } from './signed-content';

/** Compares a signed estimate with the present one: a signature confirms only what the client has seen. */
@Service()
export class SharedSignature implements SharedRecord {
  private readonly config = inject(ConfigService);
  private readonly money = new MoneyPipe();
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'decision';
  readonly shape = SIGNED_SHAPE;

  async read(
    { body, isTried }: MergedCall,
    read: Read,
    [seen]: Payload[],
  ): Promise<Payload | undefined> {
    const reply = await read<{ data?: RawEstimate }>(`/estimates/fetch/${seen.estimate_id}`);
    const estimate = this.ux.getFormattedEstimate(reply.data);
    if (!estimate) return undefined;
    const now = signedContent(estimate, this.config, !!seen.is_described);
    // the server has this signature, and only its answer was lost: what has changed since doesn't concern it
    const mayBeThere = isTried && !seen.is_confirmed && now.is_confirmed;
    return mayBeThere && (await this.hasSignature(reply.data!, String(body.data))) ? seen : now;
  }

  /** Whether the server has this very signature: the client may also have signed a new price elsewhere. */
  private async hasSignature({ client_files }: RawEstimate, signature: string): Promise<boolean> {
    const paths = (client_files ?? [])
      .flatMap(({ filepath }) => filepath ?? [])
      .filter(isSignature);
    const pictures = paths.map(async (path) =>
      readFileAsDataURL(await fetchBytes(fullAddress(path, this.config.url()))),
    );
    // one that can't be loaded now may be it
    const found = await Promise.all(pictures.map((picture) => picture.catch(() => signature)));
    return found.some((picture) => base64Of(picture) === base64Of(signature));
  }

  describe({ members: [name], mine, theirs }: Clash): ClashText {
    const [seen, now] = [mine, theirs] as [SignedContent, SignedContent];
    const text = (key: string, of: (content: SignedContent) => string): ClashText => ({
      name: this.translate.instant(key),
      mine: of(seen),
      theirs: of(now),
    });
    if (name !== 'terms') return text('c.status', ({ status }) => status);
    const amount = (sum: number) => this.money.inText(sum);
    if (seen.total !== now.total) return text('c.total', ({ total }) => amount(total));
    return text('c.services', (content) =>
      lackingIn((content === seen ? now : seen).terms.lines, content.terms.lines)
        .map(({ name, price, description }) =>
          [name, amount(price), description].filter(Boolean).join(' '),
        )
        .join('; '),
    );
  }

  /** What has changed in an estimate since the client who signs it now has seen it. */
  changesSince(seen: SignedContent, estimate: EstimateModel): ClashText[] {
    const now = signedContent(estimate, this.config, seen.is_described);
    const changed = changedMembers(now, seen, this.shape);
    const isStatusTold = changed.includes('is_declined');
    if (now.is_confirmed && !seen.is_confirmed && !isStatusTold) changed.push('is_confirmed');
    return changed.map((name) =>
      this.describe({ key: name, members: [name], mine: seen, theirs: now }),
    );
  }
}
