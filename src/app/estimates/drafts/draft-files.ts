import { serverPathOf } from '../../offline/queue/save-body';
import { isScheme } from '../../company/models/estimate.model';
import { schemePath } from '../scheme/scheme-state';
import type { WorkingEstimate } from '../working-estimate.model';

/** Server paths of the draft's files that the client's PDF shows, the scheme's picture last. */
export function draftPdfFiles({ clientFiles, scheme }: WorkingEstimate): string[] {
  const shown = clientFiles.filter(({ show_client }) => show_client);
  const paths = shown.map(({ filepath }) => serverPathOf(filepath));
  return [...paths.filter((path) => !isScheme(path)), schemePath(scheme)].filter(Boolean);
}

/** The fields with which the server's draft learns of its files. */
export const createPayloadForDraftFilesWithPdf = (estimate: WorkingEstimate) => ({
  pre_uploaded_client_files: estimate.clientFiles,
  estimate_pdf_files: draftPdfFiles(estimate),
});
