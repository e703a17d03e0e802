import type { Path } from '../../../../server/core/records';
import type { FileRow } from '../../../../server/media/records';
import { extensionOfName, newFileKey } from '../../core/files';
import { withProjectFiles } from '../../media/photos/photo-list';
import type { FileModel } from '../../signin/models/file.model';
import type { Raw } from '../../signin/models/raw';
import { fullAddress } from '../../signin/models/server-image';
import type { Project, ProjectFile, ProjectStage } from './project.model';

type RawFile = Raw<FileRow>;

/** Where a project's reply has its files. */
export interface RawProjectFiles {
  lead?: { lead_id?: number | null; files?: (RawFile | Path)[] | null } | null;
  estimate?: {
    estimate_id?: number | null;
    workorder?: { id?: number | null } | null;
    client_files?: RawFile[] | null;
    payment_files?: RawFile[] | null;
    client_files_invoices?: RawFile[] | null;
  } | null;
}

/** `companyUrl`: the address of the company's server. */
export function formatProjectFiles(
  { lead, estimate }: RawProjectFiles,
  companyUrl: string,
): ProjectFile[] {
  const stages: [ProjectStage, number | null | undefined, (RawFile | Path)[] | null | undefined][] =
    [
      ['lead', lead?.lead_id, lead?.files],
      ['estimate', estimate?.estimate_id, estimate?.client_files],
      ['workorder', estimate?.workorder?.id, estimate?.payment_files],
      ['invoice', undefined, estimate?.client_files_invoices],
    ];
  return stages.flatMap(([entityType, entityId, files]) =>
    (files ?? []).flatMap((file) =>
      typeof file === 'string'
        ? []
        : formatSingleProjectFile({ entityType, entityId }, file, companyUrl),
    ),
  );
}

export function formatSingleProjectFile(
  projectFileData: ProjectFile['projectFileData'],
  { id, name, filename, full_path, filepath: path }: RawFile,
  companyUrl: string,
): ProjectFile {
  const filepath = full_path || path || '';
  const file = fullAddress(filepath, companyUrl);
  const isSignature = filepath.includes('signature');
  return {
    projectFileData,
    uuid: id ? String(id) : newFileKey(),
    ext: extensionOfName(filename || name) || extensionOfName(filepath),
    ...{ file, url: file, serverUrl: file, filepath },
    id: id ?? undefined,
    name: name || filename || '',
    fileName: filename || name || '',
    show_client: false,
    galleryActions: {
      allowDownload: true,
      allowEditing: true,
      allowHide: !isSignature,
      allowDelete: !isSignature && !/scheme|tree_inventory_map/.test(filepath),
    },
  };
}

/** A copy of a project may come from the client's reply, and then tells only the lead's files. */
export function storedProjectFiles(
  files: readonly (FileModel | Path)[],
  lead: number,
  companyUrl: string,
): ProjectFile[] {
  return files.flatMap((file) => {
    if (typeof file === 'string') return [];
    if (file.projectFileData) return file as ProjectFile;
    const { id, name, filepath, file: address } = file;
    const raw = { id, name, filepath: filepath || address };
    return formatSingleProjectFile({ entityType: 'lead', entityId: lead }, raw, companyUrl);
  });
}

/** Each goes behind the last file of its stage. */
export const addFiles = (
  files: ProjectFile[],
  stage: ProjectStage,
  added: ProjectFile[],
): ProjectFile[] => withProjectFiles(files, stage, added) as ProjectFile[];

/** The files that the client's documents show, by the document. */
const PDF_LISTS = {
  estimate: 'estimatePdfFiles',
  workorder: 'workorderPdfFiles',
  invoice: 'invoicePdfFiles',
} as const;

type Documents = Exclude<ProjectStage, 'lead'>;

/** Puts a file into a record's document, or takes it out. `id` counts for invoices, of which there may be several. */
export function showInDocument(
  project: Project,
  stage: Documents,
  path: Path,
  isShown: boolean,
  id?: number,
): Project {
  const changed = <T extends object>(record: T): T => {
    const name = PDF_LISTS[stage] as keyof T;
    const paths = ((record[name] as Path[] | undefined) ?? []).filter((other) => other !== path);
    return { ...record, [name]: isShown ? [...paths, path] : paths };
  };
  const { estimate, workorder, invoices } = project;
  if (stage === 'estimate') return { ...project, estimate: estimate && changed(estimate) };
  if (stage === 'workorder') return { ...project, workorder: workorder && changed(workorder) };
  return {
    ...project,
    invoices: invoices.map((one) => (id === undefined || one._id === id ? changed(one) : one)),
  };
}

export function removeFileFromPdfFiles(project: Project, path: Path): Project {
  const documents = Object.keys(PDF_LISTS) as Documents[];
  return documents.reduce((left, stage) => showInDocument(left, stage, path, false), project);
}
