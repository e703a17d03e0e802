/*
 * Opens pictures through the real service with faked dependencies, and checks which content and
 * which drawing come back. The fakes read `files` and `paint` at the time of each call, so a test
 * can change what the server has between two calls of `open`. The faked backup never has a waiting
 * edit, so each call goes on to the paint record and, if that gives no picture, to the one that is
 * shown.
 */
import { TestBed } from '@angular/core/testing';
import { TranslateService } from '@ngx-translate/core';
import { AlertService } from '../../core/alert/alert.service';
import { DataStoreService } from '../../core/data-store.service';
import type { MediaFile } from '../../core/media-file';
import { NetworkService } from '../../core/network.service';
import { ImageBackupService } from '../../offline/files/image-backup.service';
import { AskService } from '../../offline/ask.service';
import { ConfigService } from '../../company/config.service';
import { EditableItem, EditorImageService, PaintRecord } from './editor-image.service';

const WEB = 'https://oak.example/';
const OAK = { uuid: 'a', name: 'oak.png', url: `${WEB}uploads/7/oak.png` };
/**
 * The service skips a held drawing without `width`. There is no `madeOn` here, so a paint record
 * with this drawing passes without a comparison of digests.
 */
const ARROW = { objects: { objects: [{ type: 'Group' }] }, width: 400 };

const dataUrl = (text: string) => `data:image/png;base64,${btoa(text)}`;
const contentOf = (image: MediaFile | null) => atob(image!.url!.split(',')[1]);
/**
 * Keeps the `madeOn` digest that the service has set, as if the user had drawn on exactly this
 * content.
 */
const drawn = (image: MediaFile | null) => ({ ...image!.objects, ...ARROW });

describe('the picture that the editor gets', () => {
  /** Contents of the server's files by their names. */
  let files: Record<string, string>;
  // With `undefined` the device is offline and the server has no record. Even `{}` means online,
  // with a record that has just its `paint_path`.
  let paint: Partial<PaintRecord> | undefined;
  const error = vi.fn();
  const open = (item: EditableItem, invokedBy?: string) =>
    TestBed.inject(EditorImageService).createEditableImage(item, invokedBy);
  const paintedWith = (paint_source_data: string) => {
    files = { 'oak.png': 'painted', 'source.png': 'original' };
    paint = { paint_source_path: 'uploads/7/source.png', paint_source_data };
  };

  beforeEach(() => {
    [files, paint] = [{ 'oak.png': 'original' }, undefined];
    const store = new Map<string, unknown>();
    const fakes = new Map<unknown, object>([
      [AlertService, { error }],
      [TranslateService, { instant: (key: string) => key }],
      [ConfigService, { url: () => WEB }],
      [NetworkService, { isOnline: () => !!paint }],
      [ImageBackupService, { restoreTmpImageState: async () => ({}) }],
      [
        AskService,
        { post: async () => ({ data: paint && { paint_path: 'uploads/7/oak.png', ...paint } }) },
      ],
      [
        DataStoreService,
        { getJson: async (key: string) => store.get(key), setJson: store.set.bind(store) },
      ],
    ]);
    TestBed.configureTestingModule({
      providers: [...fakes].map(([provide, useValue]) => ({ provide, useValue })),
    });
    vi.spyOn(console, 'error').mockReturnValue();
    // Looks a file up by the last part of its path, so the timestamp that the service appends as a
    // query has no effect. A name that `files` lacks gives a response that isn't ok.
    vi.stubGlobal('fetch', async (address: string) => {
      const text = files[new URL(address).pathname.split('/').at(-1)!];
      return { ok: !!text, headers: new Headers(), blob: async () => new Blob([text]) };
    });
  });
  afterEach(() => {
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  // Broken JSON makes the whole record fail, so the service falls back to the shown picture,
  // 'painted', with an empty canvas. The text "undefined" counts as no drawing, and the original
  // stays the base.
  it.each([
    ['a drawing', JSON.stringify(ARROW), 'original', 1],
    ['a drawing encoded twice', JSON.stringify(JSON.stringify(ARROW)), 'original', 1],
    ['no drawing', 'undefined', 'original', 0],
    ['a broken drawing', '{"objects":', 'painted', 0],
  ])('comes from a paint record with %s', async (_, data, content, count) => {
    paintedWith(data);
    const image = await open(OAK);
    expect(contentOf(image)).toBe(content);
    expect(image).toMatchObject({ uuid: 'a', serverUrl: OAK.url });
    expect(image!.objects).toHaveProperty('objects.objects.length', count);
  });

  it.each([
    ['the original can be changed later', 'original', 'original', 1],
    ['an edited picture never undoes the earlier edit', 'edited before', 'painted', 0],
  ])('what was drawn without network on %s', async (_, shown, content, count) => {
    files['oak.png'] = shown;
    // The inner `open` finishes before `paintedWith` replaces the files, so `madeOn` is the digest
    // of `shown`. For 'edited before' it differs from that of 'original', and the service returns
    // 'painted' without the arrow.
    paintedWith(JSON.stringify(drawn(await open(OAK))));
    const image = await open(OAK);
    expect(contentOf(image)).toBe(content);
    expect(image!.objects).toHaveProperty('objects.objects.length', count);
  });

  it("has a payment's held drawing only when it is the same picture", async () => {
    const bill = { uuid: 'b', name: 'bill.png', url: dataUrl('bill') };
    const first = await open(bill, 'payment');
    const edited = { ...first!, objects: drawn(first) };
    await TestBed.inject(EditorImageService).holdDrawing(edited, 'payment');

    // The digest is taken from `originUrl`, so the held arrow fits although `url` now has other
    // content.
    const again = await open({ ...bill, url: dataUrl('drawn'), originUrl: bill.url }, 'payment');
    expect([contentOf(again), again!.objects]).toMatchObject(['bill', ARROW]);
    // A payment's storage key doesn't depend on the picture, so the digest alone keeps the arrow
    // off this one.
    const other = await open({ ...bill, url: dataUrl('another bill') }, 'payment');
    expect(other!.objects).toHaveProperty('objects.objects', []);
  });

  it('is none when nothing can be downloaded, and the user is told', async () => {
    // The empty record makes the service try the record's picture first and then the shown one;
    // the alert comes once, after both have failed.
    [files, paint] = [{}, {}];
    expect(await open(OAK)).toBeNull();
    expect(error).toHaveBeenCalledExactlyOnceWith('x.fileUnreadable oak.png');
  });
});
