/*
 * Checks the rules that media files follow from input to request, mostly as tables of cases with
 * plain objects and no Angular test bed. Given values become list entries and then gallery items,
 * picked files are filtered, renamed and merged with the server's reply, and gallery items yield
 * the allowed actions and the calls that hide or delete them. The last group covers the strip:
 * where added files go, what an edit does to the server's address, the path for copying a library
 * file, and the clock format. The cases share one web address, one path and a factory for picked
 * files.
 */
import { applyReply, fitForCopies, isAccepted, withTrueName } from './file-input/file-input-rules';
import { deleteCall, DeleteRequest, FilesInfo, hideCall } from './gallery/file-calls';
import { actionsOf, converseImageToGalleryItem, GalleryItem } from './gallery/gallery-item';
import type { MediaFile } from '../core/media-file';
import { parseRequestUrl } from './library/library-copy';
import {
  acceptOf,
  applyEdit,
  GivenPhoto,
  toPhotoList,
  withProjectFiles,
} from './photos/photo-list';
import { Sec2TimePipe } from './photos/sec2time.pipe';

const WEB = 'https://oak.example/';
const PATH = 'uploads/lead/9/4/oak.jpg';
/**
 * Later spreads win, so `more` can replace any default. Each call returns a new object with the
 * same `uuid`, which the tests for duplicates and for edits rely on.
 */
const picked = (more: Partial<MediaFile> = {}): MediaFile => ({
  ...{ uuid: '1.5', name: 'Oak.jpg', fileName: 'oak15.jpg', ext: 'jpg', show_client: true },
  ...{ url: 'data:image/jpeg;base64,AA', editedUrl: 'data:image/jpeg;base64,AA' },
  ...more,
});

describe('what a screen gives', () => {
  it.each<[string, GivenPhoto, Partial<GalleryItem>]>([
    ['a path', 'uploads/a/B.JPG', { name: 'b.jpg', type: 'image', url: `${WEB}uploads/a/B.JPG` }],
    [
      'a picture of the app',
      'assets/guide.png',
      { type: 'image', url: 'assets/guide.png', filepath: '' },
    ],
    ['a record without a name', { file: PATH }, { name: 'oak.jpg', filepath: PATH }],
    [
      'a name without its extension',
      { file: 'uploads/x/report', name: 'report', ext: 'pdf' },
      { name: 'report.pdf', type: 'pdf' },
    ],
    [
      "a client's file",
      { group: 'clients_files', full_path: PATH, name: 'oak', extension: 'jpg' },
      { name: 'oak.jpg', url: WEB + PATH },
    ],
    [
      'a held document',
      { name: 'plan.pdf', storedUrl: 'quorvin/user_7/plan.pdf' },
      { url: '', filepath: '' },
    ],
  ])('%s', (_, given, item) => {
    // Each value passes through both steps, as a list entry and then as a gallery item.
    // `toMatchObject` compares only the fields that a row names. In the first row the name becomes
    // lower case while the address keeps "B.JPG", since changing the case of a path could point to
    // another file.
    const [file] = toPhotoList([given], WEB);
    expect(converseImageToGalleryItem(file, true)).toMatchObject(item);
  });

  it('is listed once, as its own records, and a path stays the same file', () => {
    // Two distinct objects with equal fields, so the `toBe` below shows which of them was kept.
    const [first, twin] = [picked(), picked()];
    // Of five values two remain: null and the empty string are dropped, and `twin` counts as
    // `first`. Passing the earlier list as the third argument gives back the same object for the
    // path instead of a new entry.
    const list = toPhotoList([null, first, '', twin, PATH], WEB);
    expect(list.length).toBe(2);
    expect(list[0]).toBe(first);
    expect(toPhotoList([PATH], WEB, list)[0]).toBe(list[1]);
  });
});

describe('a picked file', () => {
  // Pictures are taken without any option, and a PDF only with its own. The extension's case
  // doesn't matter, but allowing text doesn't let HTML in, and a file without extension and type
  // is refused.
  it.each([
    ['oak.jpg', 'image/jpeg', {}, true],
    ['plan.pdf', 'application/pdf', {}, false],
    ['plan.pdf', 'application/pdf', { pdf: true }, true],
    ['note.MP3', 'audio/mpeg', { audio: true }, true],
    ['page.html', 'text/html', { txt: true }, false],
    ['unknown', '', { doc: true }, false],
  ])('%s (%s) with %o is taken: %s', (name, type, allowed, isTaken) => {
    expect(isAccepted({ name, type }, acceptOf(allowed))).toBe(isTaken);
  });

  // The extension has to fit the MIME type: "scan.jfif" becomes "scan.jpeg", while "IMG.2.JPG"
  // already fits and keeps its capitals. In "Permit 12.5.2025" the part after the last point is no
  // extension, so ".pdf" is added rather than put in its place.
  it.each([
    ['scan.jfif', 'image/jpeg', 'scan.jpeg'],
    ['IMG.2.JPG', 'image/jpeg', 'IMG.2.JPG'],
    ['map.webp', 'image/webp', 'map.png'],
    ['plan.pdf', 'application/pdf', 'plan.pdf'],
    ['Permit', 'application/pdf', 'Permit.pdf'],
    ['Permit 12.5.2025', 'application/pdf', 'Permit 12.5.2025.pdf'],
    ['Oak or ash?.pdf', 'application/pdf', 'Oak or ash.pdf'],
  ])('%s (%s) goes on as %s', (name, type, expected) => {
    expect(withTrueName(new File([], name, { type })).name).toBe(expected);
  });

  it("takes the server's names, stays hidden, and is stored without its content from then on", () => {
    // `name` goes to the constructor because a File's name can't be assigned later; the other
    // fields are laid over the File.
    const { name, ...fields } = picked({ show_client: false });
    const file = Object.assign(fitForCopies(new File(['oak'], name)), fields);
    // `JSON.stringify` skips a File's `name` and `size`, which are getters of its prototype, so
    // finding them in the result shows the work of `fitForCopies`. The size is 3 for the three
    // bytes of "oak".
    const stored = () => JSON.stringify(file);
    expect(JSON.parse(stored())).toMatchObject({ name, size: 3, url: fields.url });

    // a job's record names its files only by their paths
    const entry = { id: 4, filepath: PATH, type: 'image/jpeg', checked: true };
    // The entry has no name, so `fileName` changes from "oak15.jpg" to the last part of the path.
    // It doesn't mention `show_client` either, which therefore stays false.
    applyReply(file, entry, WEB);
    expect(file).toMatchObject({ id: 4, url: WEB + PATH, fileName: 'oak.jpg', show_client: false });
    expect(stored()).not.toContain('data:');
    // The edited content is still in memory for display, although the stored form no longer
    // contains it.
    expect(converseImageToGalleryItem(file, false).url).toBe(fields.editedUrl);
  });
});

describe('changes', () => {
  const item: GalleryItem = { url: WEB + PATH, name: 'oak.jpg', id: 4, filepath: PATH };

  // Options of the list change the defaults: false takes an action away, while undefined leaves it
  // as it was. Sound can be neither hidden nor edited, and a picture in the library's folder can't
  // be edited. An item's own `galleryActions` replace the list's options, so an empty object
  // leaves only the download.
  it.each<[Partial<GalleryItem>, object | undefined, string]>([
    [{}, undefined, 'allowDelete allowDownload allowEditing'],
    [
      {},
      { allowHide: true, allowEditing: false, allowDelete: undefined },
      'allowDelete allowDownload allowHide',
    ],
    [{ name: 'note.mp3' }, { allowHide: true }, 'allowDelete allowDownload'],
    [{ url: `${WEB}uploads/file_library/0/1/a.jpg` }, undefined, 'allowDelete allowDownload'],
    [{ galleryActions: {} }, { allowHide: true }, 'allowDownload'],
  ])('%o in a list with %o: %s', (own, ofList, allowed) => {
    const actions = Object.entries(actionsOf({ ...item, ...own }, ofList));
    // Joins the names in the order in which `actionsOf` returns them, so the expected strings
    // depend on that order too.
    expect(actions.flatMap(([name, isOn]) => (isOn ? name : [])).join(' ')).toBe(allowed);
  });

  it.each<[FilesInfo, string?, object?]>([
    [{ entityType: 'workorder', entityId: 7 }, '/workorders/hide_photo', { workorder_id: 7 }],
    [{ estimateId: 5, service: {} }, '/estimates/hide_photo', { estimate_id: 5 }],
    [{ entityType: 'estimate' }],
  ])('hiding for %o: %s', (info, path, ids) => {
    // Without a path, `call` is undefined: a record that has a type but no id gives no request.
    const call = path && { path, body: { ...ids, show: false, path: PATH } };
    expect(hideCall(PATH, false, info)).toEqual(call);
  });

  const byId: DeleteRequest = { url: '/files/:id/delete', urlParams: ['id'], body: {} };
  // The item's id 4 fills ":id", not the job's 3. Without an id, the job's own request deletes by
  // path; without a job as well, there is none. A template's `name` is filled with the file's
  // path, and its other fields stay.
  it.each<[Partial<GalleryItem>, DeleteRequest?, number?, string?, object?]>([
    [{}, byId, 3, '/files/4/delete', {}],
    [{ id: undefined }, byId, 3, '/jobs/delete_file', { file: PATH, id: 3 }],
    [
      {},
      { url: '/leads/hide_photo', body: { name: '', id: 2 } },
      undefined,
      '/leads/hide_photo',
      { name: PATH, id: 2 },
    ],
    [{ id: undefined }, byId],
    [{ filepath: '' }, undefined, 3],
  ])('deleting %o by %o in the job %s: %s', (own, template, job, path, body) => {
    expect(deleteCall({ ...item, ...own }, template, job)).toEqual(path && { path, body });
  });
});

describe('the strip', () => {
  // A new file goes behind those of its own stage, or else behind those of earlier stages: an
  // estimate's file lands at 2, between two leads and a work order.
  it.each([
    ['estimate', 'lead lead workorder', 2],
    ['invoice', 'lead workorder', 2],
    ['lead', 'workorder workorder', 0],
    ['estimate', 'estimate lead', 1],
  ])('puts a file of the %s into "%s" at %i', (stage, stages, place) => {
    // All these files share one `uuid`, but `indexOf` compares objects and so finds the added one.
    const list = stages.split(' ').map((entityType) => picked({ projectFileData: { entityType } }));
    const added = picked();
    expect(withProjectFiles(list, stage, [added]).indexOf(added)).toBe(place);
  });

  // `serverUrl` follows an edit only if the `uuid` matches and the old address was a held one. An
  // edit that still waits as a blob doesn't replace a real server address, nor does a file of the
  // same name in another folder.
  it.each<[string, Partial<MediaFile>, string, string, string | undefined]>([
    ['a held picture', { serverUrl: 'blob:old' }, '1.5', 'blob:new', 'blob:new'],
    ['a held picture that has arrived', { serverUrl: 'blob:old' }, '1.5', WEB + PATH, WEB + PATH],
    ['a picture that stays on the device', {}, '1.5', 'blob:new', undefined],
    ['a server picture whose edit waits', { serverUrl: WEB + PATH }, '1.5', 'blob:new', WEB + PATH],
    ['a namesake', { serverUrl: WEB + PATH }, '1.5', `${WEB}uploads/8/oak.jpg`, WEB + PATH],
    ['another held picture', { serverUrl: 'blob:old' }, '2.5', 'blob:new', 'blob:old'],
  ])('knows where %s is after an edit', (_, own, uuid, editedUrl, serverUrl) => {
    const file = picked(own);
    applyEdit(file, { uuid, editedUrl, url: '', fileName: 'oak15.jpg' });
    expect(file.serverUrl).toBe(serverUrl);
  });

  // A draft has no `entityId`, which the default path would need, so its own template is filled:
  // file 3, client 9 and lead 5.
  it('copies a library file to a draft by its client and lead', () => {
    const fileLibraryRequestUrl = '/files/:fileId/copyDraft/:clientId/:leadId';
    const draft = {
      entityType: 'estimate',
      clientId: 9,
      leadId: 5,
      fileLibraryRequestUrl,
    } as const;
    expect(parseRequestUrl(draft, 3)).toBe('/files/3/copyDraft/9/5');
  });

  it("shows a recording's length as a clock", () => {
    // Fractions are cut off, hours appear only from 3600 seconds on and don't wrap at a day, and a
    // string counts as zero, even "5".
    const shown = [12.7, 3599, 3661, 360000, '5'].map((it) => new Sec2TimePipe().transform(it));
    expect(shown).toEqual(['00:12', '59:59', '01:01:01', '100:00:00', '00:00']);
  });
});
