import type { Path } from '../../../../server/core/records';
import type { FileRow } from '../../../../server/media/records';
import { extensionOfName, newFileKey } from '../../core/files';
import { areIdsEqual } from '../../core/records';
import { withProjectFiles } from '../../media/photos/photo-list';
import type { FileModel } from '../../company/models/file.model';
import type { Raw } from '../../company/models/raw';
import { fullAddress } from '../../company/models/server-image';
import type { Project, ProjectFile, ProjectStage } from './project.model';

type RawFile = Raw<FileRow>;

/** The parts of a project's reply that hold the files of its records, without those of estimate lines and jobs. */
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

/** Converts the files in a project's reply. `companyUrl`: the address of the company's server. */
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
    file,
    url: file,
    serverUrl: file,
    filepath,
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

/** Reads the files in a cached project. If they come from a reply about one record, they are the `owner`'s. */
export function storedProjectFiles(
  files: readonly (FileModel | Path)[],
  owner: ProjectFile['projectFileData'],
  companyUrl: string,
): ProjectFile[] {
  return files.flatMap((file) => {
    if (typeof file === 'string') return [];
    if (file.projectFileData) return file as ProjectFile;
    const { id, name, filepath, file: address } = file;
    const raw = { id, name, filepath: filepath || address };
    return formatSingleProjectFile(owner, raw, companyUrl);
  });
}

/** For each of the client's PDFs, the field that lists the files in it. */
const PDF_LISTS = {
  estimate: 'estimatePdfFiles',
  workorder: 'workorderPdfFiles',
  invoice: 'invoicePdfFiles',
} as const;

type ClientPdf = keyof typeof PDF_LISTS;

/** The PDFs that show the files of each stage. A work order's also has the estimate's. */
const PDFS_OF: Record<ProjectStage, ClientPdf[]> = {
  lead: [],
  estimate: ['estimate', 'workorder'],
  workorder: ['workorder'],
  invoice: ['invoice'],
};

/** Paths of the files in a record's PDF. `id` names the invoice, of which there may be several. */
export function shownPaths(project: Project, stage: ProjectStage, id?: number): Path[] {
  const { estimate, workorder, invoices } = project;
  const invoice = invoices.find(({ _id }) => areIdsEqual(_id, id));
  const lists = {
    lead: undefined,
    estimate: estimate?.estimatePdfFiles,
    workorder: workorder?.workorderPdfFiles,
    invoice: invoice?.invoicePdfFiles,
  };
  return lists[stage] ?? NONE;
}

const NONE: Path[] = [];

/** Puts a file into the PDFs of a stage, or takes it out. */
export function showToClient(
  project: Project,
  stage: ProjectStage,
  path: Path,
  isShown: boolean,
  id?: number,
): Project {
  return PDFS_OF[stage].reduce(
    (changed, pdf) => showInPdf(changed, pdf, path, isShown, id),
    project,
  );
}

function showInPdf(
  project: Project,
  pdf: ClientPdf,
  path: Path,
  isShown: boolean,
  id?: number,
): Project {
  const changed = <T extends object>(record: T): T => {
    const name = PDF_LISTS[pdf] as keyof T;
    const paths = ((record[name] as Path[] | undefined) ?? []).filter((other) => other !== path);
    return { ...record, [name]: isShown ? [...paths, path] : paths };
  };
  const { estimate, workorder, invoices } = project;
  if (pdf === 'estimate') return { ...project, estimate: estimate && changed(estimate) };
  if (pdf === 'workorder') return { ...project, workorder: workorder && changed(workorder) };
  return {
    ...project,
    invoices: invoices.map((one) =>
      id === undefined || areIdsEqual(one._id, id) ? changed(one) : one,
    ),
  };
}

/** Adds a file that the server has now, behind the last one of its stage, or replaces it if it is there already. */
export function addFile(project: Project, file: ProjectFile): Project {
  const { entityType } = file.projectFileData;
  const isSame = ({ uuid, filepath }: ProjectFile) =>
    uuid === file.uuid || filepath === file.filepath;
  const files = project.files.some(isSame)
    ? project.files.map((other) => (isSame(other) ? file : other))
    : (withProjectFiles(project.files, entityType, [file]) as ProjectFile[]);
  return { ...project, files };
}

/** Removes a file, also from all PDFs. Its path counts too, as a load gives a new file another `uuid`. */
export function removeFile(
  project: Project,
  { uuid, filepath }: Pick<FileModel, 'uuid' | 'filepath'>,
): Project {
  const isSame = (other: ProjectFile) =>
    other.uuid === uuid || (!!filepath && other.filepath === filepath);
  const files = project.files.filter((other) => !isSame(other));
  const pdfs = Object.keys(PDF_LISTS) as ClientPdf[];
  return pdfs.reduce((left, pdf) => (filepath ? showInPdf(left, pdf, filepath, false) : left), {
    ...project,
    files,
  });
}
