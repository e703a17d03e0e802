/*
 * Adapts client records to the merging of queued changes with what the server has by now. The read
 * method turns the server's client into the payload that the form would send, so that versions can
 * be compared key by key. The shape says how the keys are to be treated in a merge, complete
 * finishes the merged payload, and describe puts a clash into words with the help of parts. No
 * merge state is kept here: each call works on its arguments and on the injected services.
 */
import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { addressIn } from '../core/text';
import type { PartNames } from '../offline/merge/asked-members';
import { clashInParts, Parts, Read, SharedRecord } from '../offline/merge/shared-record';
import type { Clash, MergeShape } from '../offline/merge/three-way';
import type { Payload } from '../offline/queue/offline-request';
import type { Call } from '../offline/queue/temporary-ids';
import { ConfigService } from '../company/config.service';
import { withSavedPosition } from '../leads/saved-position';
import { taxModel } from '../company/configuration';
import type { RawClient } from '../company/models/client.model';
import { clientFields, type SavedMember, taxFields } from '../company/models/saved-fields';
import { UxService } from '../company/ux.service';
import { startClient } from './client-form/client-form-rules';
import { clientUpdatePayload } from './client-payload';
import { ClientService } from './client.service';

type Update = Record<SavedMember<typeof clientFields> | SavedMember<typeof taxFields>, unknown>;

/** Merges a client's own fields with colleagues' changes. Only what the user has changed is sent. */
@Service()
export class SharedClient implements SharedRecord {
  private readonly clients = inject(ClientService);
  private readonly config = inject(ConfigService);
  private readonly translate = inject(TranslateService);
  private readonly ux = inject(UxService);

  readonly kind = 'changes';
  /**
   * The address and its coordinates form one group, as do the three tax fields. A street from one
   * version beside a city from another would name a place that neither user entered, and a tax
   * name could end up with a foreign rate.
   */
  readonly shape = {
    fixed: ['client_id'],
    groups: [
      [
        ...['client_address', 'client_city', 'client_state', 'client_zip', 'client_country'],
        ...['client_lat', 'client_lng'],
      ],
      ['client_tax_name', 'client_tax_value', 'client_tax_rate'],
    ],
    derived: ['client_lat', 'client_lng'],
    sets: ['client_tags'],
  } as const satisfies MergeShape;

  /** Reads the client as the form would show them, with the company's default tax and brand. */
  async read({ body }: Call, read: Read): Promise<Payload | undefined> {
    // A reply without data ends in undefined. Otherwise the client passes through the form's
    // defaults and the form's payload builder, so a value that the form fills in by itself doesn't
    // look like a colleague's change.
    const { data } = await read<{ data?: RawClient }>(`/clients/details/${body.client_id}`);
    const client = data && this.ux.getFormattedClient(data);
    if (!client) return undefined;
    const shown = startClient(client, this.clients.formDefaults());
    return { ...clientUpdatePayload(shown), about: client.name };
  }

  /**
   * The helper comes from the leads, so clientFields tells it which keys a client uses.
   */
  complete(merged: Payload, saved: Payload): Payload {
    return withSavedPosition(merged, saved, clientFields);
  }

  /**
   * The arrow function keeps this bound; passing the text method itself would lose the translator.
   */
  describe(clash: Clash) {
    return clashInParts(clash, this.shape, this.parts, (key) => this.text(key));
  }

  /**
   * Each entry pairs the translation key of a label with a function that words the value. The
   * functions run only when a clash is described, so they use the configuration of that moment.
   * The address entry words the whole address from several fields, and the tax entry needs only
   * the title.
   */
  private readonly parts: Parts = {
    client_name: ['cl.name', ({ client_name }) => String(client_name ?? '')],
    client_type: ['cl.type', ({ client_type }) => this.type(client_type)],
    client_brand_id: ['c.brand', ({ client_brand_id: id }) => this.config.brand(Number(id)).name],
    client_address: ['c.address', (client) => addressIn(client, 'client')],
    client_main_intersection: [
      'c.addInfo',
      ({ client_main_intersection }) => String(client_main_intersection ?? ''),
    ],
    client_tax_name: [
      'cl.clientTax',
      (client) => taxModel(String(client.client_tax_name ?? ''), client.client_tax_value, 0).title,
    ],
  } satisfies PartNames<SharedClient, Update, Parts[string]>;

  /**
   * The type may come as text, so '2' has to match the number 2. The name in lower case completes
   * the translation key, and an unknown type gives an empty text.
   */
  private type(type: unknown): string {
    const found = this.clients.types.find(({ value }) => value === Number(type));
    return found ? this.text(`x.${found.name.toLowerCase()}`) : '';
  }

  private text(key: string): string {
    return this.translate.instant(key);
  }
}
