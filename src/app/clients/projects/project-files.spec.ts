/*
 * Checks a project's files on their way from the server's reply to the documents that show them:
 * format, order, PDF lists, removal and whether a record takes new ones. `files()` and `project()`
 * build fresh data at each call, so no case sees another's changes. `lists()` reads the PDFs in
 * the order estimate, work order, invoice 4, invoice 5, and the expected arrays rely on that
 * order.
 */
import type { Project, ProjectFile, ProjectStage } from './project.model';
import {
  addFile,
  formatProjectFiles,
  removeFile,
  shownPaths,
  showToClient,
  storedProjectFiles,
} from './project-files';
import { filesTarget } from './files/stage-files';

const WEB = 'https://company.example/';
/**
 * The name is part of the path, so "signature.png" is enough to make a file count as a signature.
 */
const row = (id: number, name: string) => ({
  id,
  name,
  full_path: `uploads/files/7/${id}/${name}`,
});

const files = () =>
  formatProjectFiles(
    {
      lead: { lead_id: 1, files: [row(11, 'tree.jpeg')] },
      estimate: {
        estimate_id: 2,
        workorder: { id: 3 },
        client_files: [row(21, 'signature.png')],
        client_files_invoices: [row(41, 'bill.pdf')],
      },
    },
    WEB,
  );

const project = (changes: object = {}) =>
  ({
    client: { _id: 7 },
    lead: { _id: 1 },
    estimate: { _id: 2, estimatePdfFiles: ['a'] },
    workorder: { _id: 3, workorderPdfFiles: ['a', 'b'] },
    invoices: [
      { _id: 4, no: '4-I', invoicePdfFiles: ['a'] },
      { _id: 5, invoicePdfFiles: ['a'] },
    ],
    files: files(),
    ...changes,
  }) as unknown as Project;

const lists = (of: Project) => [
  shownPaths(of, 'estimate'),
  shownPaths(of, 'workorder'),
  shownPaths(of, 'invoice', 4),
  shownPaths(of, 'invoice', 5),
];

/**
 * The path follows from `uuid`, so two calls with the same `uuid` make files that match in both.
 */
const added = (entityType: ProjectStage, uuid = 'new') =>
  ({ uuid, filepath: `uploads/${uuid}`, projectFileData: { entityType } }) as ProjectFile;

describe("a project's files", () => {
  it('come from all its records, with the device’s copy as from the server', () => {
    expect(files().map(({ ext, url, projectFileData }) => [ext, url, projectFileData])).toEqual([
      ['jpeg', `${WEB}uploads/files/7/11/tree.jpeg`, { entityType: 'lead', entityId: 1 }],
      ['png', `${WEB}uploads/files/7/21/signature.png`, { entityType: 'estimate', entityId: 2 }],
      ['pdf', `${WEB}uploads/files/7/41/bill.pdf`, { entityType: 'invoice', entityId: undefined }],
    ]);
    // Only the middle file has "signature" in its path, which rules out deletion.
    expect(files().map(({ galleryActions }) => galleryActions?.allowDelete)).toEqual([
      true,
      false,
      true,
    ]);
    // The round trip through JSON drops the invoice's undefined `entityId`, which `toEqual` treats
    // as equal. The owner passed next isn't used, as each file has kept its own `projectFileData`.
    const kept = JSON.parse(JSON.stringify(files()));
    expect(storedProjectFiles(kept, { entityType: 'lead', entityId: 1 }, WEB)).toEqual(files());
  });

  it('go behind those of their stage, and only once', () => {
    const order = (of: Project) => of.files.map(({ uuid }) => uuid);
    expect(order(addFile(project(), added('workorder')))).toEqual(['11', '21', 'new', '41']);
    expect(order(addFile(project(), added('lead')))).toEqual(['11', 'new', '21', '41']);
    // The second call finds the same `uuid` and replaces the file in its place, so the list
    // doesn't grow.
    const twice = addFile(addFile(project(), added('lead')), added('lead'));
    expect(order(twice)).toEqual(['11', 'new', '21', '41']);
  });

  it('are shown in the documents of their stage', () => {
    const shown = (stage: ProjectStage, id?: number) =>
      lists(showToClient(project(), stage, 'new', true, id)).map((paths) => paths.includes('new'));
    expect(shown('lead')).toEqual([false, false, false, false]);
    expect(shown('estimate')).toEqual([true, true, false, false]);
    expect(shown('workorder')).toEqual([false, true, false, false]);
    expect(shown('invoice', 5)).toEqual([false, false, false, true]);
    expect(lists(showToClient(project(), 'workorder', 'a', false))[1]).toEqual(['b']);
  });

  it('leave all documents when they are deleted', () => {
    // The two fields hit different things here: '11' takes the lead's file out of `files`, and the
    // path 'a' leaves the PDFs, of which the work order's keeps 'b'.
    const left = removeFile(project(), { uuid: '11', filepath: 'a' } as ProjectFile);
    expect(left.files.map(({ uuid }) => uuid)).toEqual(['21', '41']);
    expect(lists(left)).toEqual([[], ['b'], [], []]);
  });

  it('are taken only for a record that they can follow to the server', () => {
    const T = 1700000000000;
    // Gives undefined if there is no target at all, whereas false needs a target that takes no
    // files. The expectations below tell the two apart.
    const can = (stage: ProjectStage, changes: object, isOnline = false) =>
      filesTarget(project(changes), stage, isOnline, 4)?.canAdd;
    expect(can('lead', {})).toBe(true);
    expect(can('lead', { lead: { _id: T } }, true)).toBeUndefined();
    expect(can('estimate', { lead: { _id: T } })).toBeUndefined();
    expect(can('estimate', { lead: { _id: T }, client: { _id: T } })).toBe(true);
    expect(can('workorder', { workorder: { _id: T } })).toBeUndefined();
    expect(can('workorder', { workorder: { _id: T } }, true)).toBe(true);
    expect(can('invoice', { workorder: { _id: T } })).toBe(false);
    expect(can('invoice', {})).toBe(true);
    expect(can('estimate', { estimate: undefined })).toBeUndefined();
    // `toEqual` also fails on a further key that has a value, so the request for an invoice must
    // not name the work order.
    expect(filesTarget(project(), 'invoice', true, 4)?.request.requestPayload).toEqual({
      ...{ lead_id: 1, client_id: 7, estimate_id: 2 },
      ...{ invoice_id: 4, invoice_no: '4-I' },
    });
  });
});
