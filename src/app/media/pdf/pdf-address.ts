/** Paths of the documents that the company's server makes, below its address. */
const DOCUMENTS = [
  /^payments\/estimate\/\w+\/?$/,
  /^schedule\/workorder_overview\/\d+\/?$/,
  /^app\/estimates\/get_preview_draft_estimate\/?$/,
  /^app\/invoices\/showpdf\/\d+\/?$/,
  /^app\/workorders\/showpdf\/\d+(\/\d+)?\/?$/,
  /^app\/jobs\/pdf\/\d+\/\w+\/?$/,
];

/**
 * Kind of what lies at an address of the company's server, whose calls are under `callsUrl`: a document, which needs
 * the token, or an uploaded file, which doesn't. Anything else must not be fetched, because anybody can write a link to
 * the PDF screen, and some calls delete a file or end the session on a GET.
 */
export function kindOfAddress(url: string, callsUrl: string): 'document' | 'upload' | undefined {
  const root = new URL('.', new URL(callsUrl, document.baseURI)).pathname;
  const { pathname } = new URL(url, document.baseURI);
  // a server may decode these into another path
  if (!pathname.startsWith(root) || /%2f|%5c/i.test(pathname)) return undefined;
  const path = pathname.slice(root.length).replace(/^\/+/, '');
  if (path.startsWith('uploads/')) return 'upload';
  return DOCUMENTS.some((pattern) => pattern.test(path)) ? 'document' : undefined;
}
