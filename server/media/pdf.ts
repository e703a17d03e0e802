/** Writes plain documents as PDF: a title and paragraphs on each page, in the fonts that every reader has. */

export interface PdfPage {
  title: string;
  /** Paragraphs, in Latin-1. A pair is a row of a table: its label and its value. */
  blocks: (string | [label: string, value: string])[];
}

// A letter-size page, in points.
const [WIDTH, HEIGHT, MARGIN] = [612, 792, 64];
const LINE_HEIGHT = 18;
const LINE_LENGTH = 80;

export function pdf(heading: string, pages: PdfPage[]): Buffer {
  const font = (name: string) =>
    `<< /Type /Font /Subtype /Type1 /BaseFont /${name} /Encoding /WinAnsiEncoding >>`;
  // Objects are numbered from 1. Four are shared; then each page has two: itself and its content.
  const pageId = (index: number) => 5 + 2 * index;
  const kids = pages.map((_, index) => `${pageId(index)} 0 R`).join(' ');
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Kids [${kids}] /Count ${pages.length} >>`,
    font('Helvetica'),
    font('Helvetica-Bold'),
    ...pages.flatMap((page, index) => {
      const content = drawPage(heading, page, `${index + 1} / ${pages.length}`);
      return [
        `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 ${WIDTH} ${HEIGHT}] ` +
          `/Resources << /Font << /Plain 3 0 R /Bold 4 0 R >> >> /Contents ${pageId(index) + 1} 0 R >>`,
        `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
      ];
    }),
  ];

  let file = '%PDF-1.4\n';
  let offsets = '0000000000 65535 f \n';
  objects.forEach((object, index) => {
    offsets += `${String(file.length).padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj\n${object}\nendobj\n`;
  });
  const size = objects.length + 1;
  const trailer = `trailer\n<< /Size ${size} /Root 1 0 R >>\nstartxref\n${file.length}\n%%EOF\n`;
  return Buffer.from(`${file}xref\n0 ${size}\n${offsets}${trailer}`, 'latin1');
}

function drawPage(heading: string, { title, blocks }: PdfPage, footer: string): string {
  const write = (font: string, x: number, y: number, words: string) =>
    `BT /${font} Tf ${x} ${y} Td (${words.replace(/[\\()]/g, '\\$&')}) Tj ET`;
  const steps = [
    `0.08 0.24 0.18 rg 0 ${HEIGHT - 72} ${WIDTH} 72 re f`,
    `1 g ${write('Bold 16', MARGIN, HEIGHT - 42, heading)}`,
    `0.1 g ${write('Bold 24', MARGIN, HEIGHT - 128, title)}`,
    write('Plain 10', MARGIN, 40, footer),
  ];
  let y = HEIGHT - 168;
  for (const block of blocks) {
    if (typeof block === 'string') {
      for (const line of wrap(block)) {
        steps.push(write('Plain 12', MARGIN, y, line));
        y -= LINE_HEIGHT;
      }
    } else {
      steps.push(write('Plain 12', MARGIN, y, block[0]), write('Bold 12', WIDTH / 2, y, block[1]));
      steps.push(`0.8 G ${MARGIN} ${y - 9} m ${WIDTH - MARGIN} ${y - 9} l S`);
      y -= LINE_HEIGHT;
    }
    y -= 10;
  }
  return steps.join('\n');
}

const wrap = (paragraph: string) =>
  paragraph.match(new RegExp(`\\S.{0,${LINE_LENGTH - 1}}(?=\\s|$)|\\S+`, 'g')) ?? [];
