export interface Point {
  x: number;
  y: number;
}

/** An element of a signature: a stroke, a typed name, or the picture of an earlier signature. */
export type Mark = { points: Point[] } | { name: string } | { picture: HTMLImageElement };

/**
 * Size of the signature's picture in pixels. The sheet is the same on every screen and only shown larger or smaller, so
 * turning the phone changes nothing on it.
 */
export const SHEET = { width: 960, height: 540 };

// the picture goes onto documents, so it doesn't follow the app's colours
const PAPER = '#ffffff';
const PEN = '#242424';
const TYPE = '#000000';

// 2 px and 60 px as a phone shows the sheet
const PEN_WIDTH = 5.5;
const TYPE_SIZE = 160;

export const typeFont = (size = TYPE_SIZE) => `${size}px Sign, Vazirmatn, cursive`;

export const isDot = ([first, ...rest]: Point[]) =>
  rest.every(({ x, y }) => Math.hypot(x - first.x, y - first.y) < PEN_WIDTH);

export function paint(sheet: CanvasRenderingContext2D, marks: readonly Mark[]): void {
  sheet.fillStyle = PAPER;
  sheet.fillRect(0, 0, SHEET.width, SHEET.height);
  for (const mark of marks) {
    if ('points' in mark) paintStroke(sheet, mark.points);
    else if ('name' in mark) paintName(sheet, mark.name);
    else if (mark.picture.naturalWidth) {
      sheet.drawImage(mark.picture, 0, 0, SHEET.width, SHEET.height);
    }
  }
}

function paintStroke(sheet: CanvasRenderingContext2D, points: Point[]): void {
  const [first] = points;
  sheet.fillStyle = sheet.strokeStyle = PEN;
  sheet.lineWidth = PEN_WIDTH;
  sheet.lineCap = sheet.lineJoin = 'round';

  // a line without length isn't drawn, and a dot has to be seen
  sheet.beginPath();
  if (isDot(points)) {
    sheet.arc(first.x, first.y, PEN_WIDTH * 0.8, 0, 2 * Math.PI);
    sheet.fill();
    return;
  }
  sheet.moveTo(first.x, first.y);
  // from middle to middle, bent by the point between them: no corners, however few points a quick hand leaves
  points.forEach(({ x, y }, at) => {
    const next = points[at + 1] ?? { x, y };
    sheet.quadraticCurveTo(x, y, (x + next.x) / 2, (y + next.y) / 2);
  });
  sheet.stroke();
}

/** Writes a typed name. A long one is written smaller. */
function paintName(sheet: CanvasRenderingContext2D, name: string): void {
  sheet.font = typeFont();
  const room = (0.9 * SHEET.width) / sheet.measureText(name).width;
  sheet.font = typeFont(TYPE_SIZE * Math.min(1, room));
  sheet.fillStyle = TYPE;
  sheet.textAlign = 'center';
  sheet.textBaseline = 'middle';
  sheet.fillText(name, SHEET.width / 2, SHEET.height * 0.44);
}
