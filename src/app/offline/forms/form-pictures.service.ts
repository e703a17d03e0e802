import { inject, Service } from '@angular/core';
import { CoreService } from '../../core/core.service';
import { DataStoreService } from '../../core/data-store.service';
import { deepCopy } from '../../core/deep-copy';
import { whenIdle } from '../../core/idle';
import { isRecord } from '../../core/records';
import { readText } from '../queue/stored-work';
import { ASIDE_KEY } from '../queue/waiting-lists';

const PREFIX = 'form.picture_';
/** Characters from which on an answer is stored by itself. Only photos, files and signatures are as long. */
const LONG = 10_000;
/** Milliseconds for which a picture is kept that nothing names, as another tab may be about to store its form. */
const GRACE = 24 * 3600_000;

/** What stands in an answer for a picture that is stored by itself. */
interface Stored {
  storedPicture: string;
}
const isStored = (value: unknown): value is Stored => isRecord(value) && 'storedPicture' in value;

/**
 * Stores the pictures in filled forms, each once and by itself. So a form with photos is written as fast as one without
 * after each key, and fits into the queue, for which a browser has only 5 MB.
 */
@Service()
export class FormPicturesService {
  private readonly core = inject(CoreService);
  private readonly store = inject(DataStoreService);

  /** Names of the pictures that are stored, by their content. */
  private readonly names = new Map<string, string>();

  constructor() {
    void whenIdle().then(() => this.tidyUp().catch(console.error));
  }

  /** Stores the pictures in a form. Returns the form without them; one that can't be stored stays in it. */
  async takeOut<T>(form: T): Promise<T> {
    for (const picture of picturesIn(form)) {
      if (this.names.has(picture)) continue;
      const name = `${Date.now().toString(36)}_${this.core.UUID()}`;
      if (await this.store.set(PREFIX + name, picture)) this.names.set(picture, name);
    }
    return deepCopy(form, (value) => {
      const name = typeof value === 'string' && this.names.get(value);
      return name ? { storedPicture: name } : value;
    });
  }

  /** Returns the form with its pictures. For one that is no longer on the device, it calls `missing`. */
  async putBack<T>(form: T, missing?: () => never): Promise<T> {
    const found = new Map<string, string>();
    for (const { storedPicture } of storedIn(form)) {
      const picture = await this.store.get(PREFIX + storedPicture);
      if (!picture) missing?.();
      found.set(storedPicture, picture ?? '');
      if (picture) this.names.set(picture, storedPicture);
    }
    return deepCopy(form, (value) => (isStored(value) ? found.get(value.storedPicture) : value));
  }

  /** Removes the pictures that no draft and no form in the queue names. */
  private async tidyUp(): Promise<void> {
    const keys = await this.store.keys(PREFIX);
    const old = keys.filter((key) => parseInt(key.slice(PREFIX.length), 36) < Date.now() - GRACE);
    if (!old.length) return;
    const [drafts, aside] = await Promise.all(
      ['form.data', ASIDE_KEY].map((it) => this.store.keys(it)),
    );
    const holders = ['formSubmitted', ...drafts, ...aside];
    const texts = await Promise.all(holders.map((key) => readText(this.store, key)));
    const isNamed = (key: string) => texts.some((text) => text?.includes(key.slice(PREFIX.length)));
    await this.store.removeMany(old.filter((key) => !isNamed(key)));
  }
}

const partsOf = (value: unknown): unknown[] =>
  Array.isArray(value) ? value : isRecord(value) ? Object.values(value) : [];

const picturesIn = (value: unknown): string[] =>
  typeof value === 'string' && value.length >= LONG ? [value] : partsOf(value).flatMap(picturesIn);

const storedIn = (value: unknown): Stored[] =>
  isStored(value) ? [value] : partsOf(value).flatMap(storedIn);
