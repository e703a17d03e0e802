/** Creates PDF documents: each part begins a page, and continues on as many as it needs. */
import { buffer } from 'node:stream/consumers';
import PDFDocument from 'pdfkit';
import { kindOf } from './file-kinds.ts';

export interface PdfPart {
  title: string;
  blocks: PdfBlock[];
}

/** A block of a PDF: a paragraph; a row of a table, maybe with a detail; or pictures side by side, if `isPrintable`. */
export type PdfBlock =
  string | [label: string, value: string, detail?: string] | { pictures: Uint8Array[] };

export interface PdfLook {
  /** Name of the document's owner, at the top of each page. */
  heading: string;
  contact?: string;
  logo?: Uint8Array;
  size?: 'LETTER' | 'A4';
}

const MARGIN = 64;
const BAND = 72;
const [GREEN, INK, GREY, LINE] = ['#143d2e', '#1a1a1a', '#666666', '#cccccc'];

/** Creates a PDF without pictures. */
export const pdf = (heading: string, parts: PdfPart[]): Buffer =>
  draw({ heading }, parts).read() as Buffer;

export const pdfWithPictures = (look: PdfLook, parts: PdfPart[]): Promise<Buffer> =>
  buffer(draw(look, parts));

function draw(look: PdfLook, parts: PdfPart[]): PDFKit.PDFDocument {
  const doc = new PDFDocument({
    size: look.size ?? 'LETTER',
    margins: { top: BAND + 32, bottom: MARGIN, left: MARGIN, right: MARGIN },
    autoFirstPage: false,
    bufferPages: true,
  });
  doc.on('pageAdded', () => drawBand(doc, look));
  for (const { title, blocks } of parts) {
    doc.addPage();
    doc.font('Helvetica-Bold').fontSize(24).text(written(title)).moveDown(0.5);
    for (const block of blocks) drawBlock(doc, block);
  }

  const { start, count } = doc.bufferedPageRange();
  for (let page = start; page < start + count; page++) {
    doc.switchToPage(page);
    doc.page.margins.bottom = 0; // else a text down there begins a new page
    const y = doc.page.height - 46;
    doc
      .font('Helvetica')
      .fontSize(10)
      .fillColor(INK)
      .text(`${page + 1} / ${count}`, MARGIN, y);
  }
  doc.end();
  return doc;
}

/** Replaces characters that the standard PDF fonts lack: they contain Western letters only. */
const written = (text: string) => text.replace(/[^\n\x20-\x7e\xa0-\xff€–—‘’“”•…]/g, '?');

function drawBand(doc: PDFKit.PDFDocument, { heading, contact, logo }: PdfLook): void {
  const { width } = doc.page;
  const left = logo ? MARGIN + 60 : MARGIN;
  doc.rect(0, 0, width, BAND).fill(GREEN);
  if (logo) doc.image(Buffer.from(logo), MARGIN, 12, { fit: [48, 48] });
  doc.fillColor('white').font('Helvetica-Bold').fontSize(16);
  doc.text(written(heading), left, 28, { lineBreak: false });
  if (contact) {
    const half = width / 2;
    const box = { width: half - MARGIN, align: 'right' } as const;
    doc.font('Helvetica').fontSize(9).text(written(contact), half, 20, box);
  }
  doc.fillColor(INK).fontSize(12);
  doc.x = MARGIN;
  doc.y = doc.page.margins.top;
}

function drawBlock(doc: PDFKit.PDFDocument, block: PdfBlock): void {
  const width = doc.page.width - 2 * MARGIN;
  const keepTogether = (height: number) => {
    if (doc.y + height > doc.page.height - MARGIN) doc.addPage();
  };
  doc.fillColor(INK).font('Helvetica').fontSize(12);

  if (typeof block === 'string') {
    doc.text(written(block), MARGIN, doc.y, { lineGap: 4 }).moveDown(0.6);
  } else if (Array.isArray(block)) {
    const [label = '', value = '', detail = ''] = block.map((text = '') => written(text));
    keepTogether(detail ? 56 : 28);
    const [half, top] = [width / 2, doc.y];
    doc.text(label, MARGIN, top, { width: half - 12 });
    const end = doc.y;
    doc.font('Helvetica-Bold').text(value, MARGIN + half, top, { width: half, align: 'right' });
    doc.font('Helvetica').y = Math.max(doc.y, end);
    if (detail)
      doc
        .fontSize(10)
        .fillColor(GREY)
        .text(detail, MARGIN, doc.y + 2, { width });
    const line = doc.y + 5;
    doc
      .moveTo(MARGIN, line)
      .lineTo(MARGIN + width, line)
      .strokeColor(LINE)
      .stroke();
    doc.y = line + 9;
  } else {
    const side = (width - 16) / 2;
    const { pictures } = block;
    for (let first = 0; first < pictures.length; first += 2) {
      keepTogether(side * 0.75);
      const top = doc.y;
      pictures.slice(first, first + 2).forEach((picture, column) => {
        doc.image(Buffer.from(picture), MARGIN + column * (side + 16), top, {
          fit: [side, side * 0.75],
        });
      });
      doc.y = top + side * 0.75 + 16;
    }
  }
  doc.x = MARGIN;
}

/** Whether a file can be put into a PDF as a picture. A damaged photo would otherwise make the whole document fail. */
export function isPrintable(file: Uint8Array | undefined): boolean {
  if (!file || !['jpg', 'png'].includes(kindOf(file)?.extension ?? '')) return false;
  try {
    new PDFDocument().image(Buffer.from(file), 0, 0);
    return true;
  } catch {
    return false;
  }
}
