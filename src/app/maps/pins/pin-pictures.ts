import {
  disc,
  drawPin,
  FONT,
  INK,
  inkOn,
  measureText,
  paint,
  teardrop,
  WHITE,
  write,
} from './pin-canvas';
import {
  agendaColour,
  assigneeColour,
  type PinUser,
  priorityColour,
  treeColour,
  userInitials,
} from './pin-ids';
import { drawSymbol } from './pin-symbols';

type Colour = string | null | undefined;
type Value = string | number | null | undefined;

const YELLOW = '#fff378';
const BLUE = '#1f66cc';
const RED = '#c7331f';

/**
 * Draws a lead's pin: its age in days, with a phone for "Call", a star for a client with work orders, and the priority.
 */
export function leadPin(
  colour: Colour,
  assigned: unknown,
  call: Value | boolean,
  workorders: Value,
  priority: string | null | undefined,
  days: Value,
): string {
  const fill = assigneeColour(colour?.toLowerCase() === WHITE ? '' : colour, assigned);
  return drawPin({ width: 60, height: 72, shrunk: 2 }, (pen) => {
    paint(pen, teardrop(15, 15.5, 11.75, 35.2), fill);
    if (Number(call) === 1) {
      paint(pen, disc(5.7, 5.7, 5.2), YELLOW, INK, 1);
      drawSymbol(pen, 'phone', { x: 5.7, y: 5.7, size: 6.6, fill: INK });
    }
    if (Number(workorders)) {
      drawSymbol(pen, 'star', { x: 24, y: 6, size: 12.5, fill: YELLOW, stroke: INK, lineWidth: 2 });
    }
    const badge = { x: 24.2, y: 26.5, size: 8.5 };
    if (priority === 'Priority') {
      paint(pen, disc(badge.x, badge.y, 5.3), BLUE, WHITE, 1);
      drawSymbol(pen, 'priority', { ...badge, stroke: WHITE, lineWidth: 3.5 });
    } else if (priority === 'Emergency') {
      paint(pen, disc(badge.x, badge.y, 5.3), RED, WHITE, 1);
      drawSymbol(pen, 'flame', { ...badge, y: badge.y - 0.3, fill: WHITE });
    }
    write(pen, days, { x: 15, y: 16, size: 12, maxWidth: 18, colour: inkOn(fill) });
  });
}

/** Draws a task's pin: a speech bubble with the day of its start. Its tail points at the bottom left corner. */
export function taskPin(colour: Colour, assigned: unknown, day: string) {
  const fill = assigneeColour(colour, assigned);
  return drawPin({ width: 60, height: 62, shrunk: 2 }, (pen) => {
    const bubble = new Path2D();
    bubble.ellipse(15, 11.5, 14.2, 10.7, 0, Math.PI * 0.74, Math.PI * 2.56);
    bubble.lineTo(0.9, 30.1);
    bubble.closePath();
    paint(pen, bubble, fill);
    write(pen, day, { x: 15, y: 11.5, size: 10, maxWidth: 24.5, colour: inkOn(fill) });
  });
}

/** Draws a work order's pin: a balloon with its label. */
export function woPin(label: string): string {
  const [width, height] = label.length > 20 ? [400, 82] : [250, 81];
  const shrunk = width / 120;
  return drawPin({ width, height, shrunk }, (pen) => {
    // The balloon is laid out in the picture's own pixels.
    pen.scale(1 / shrunk, 1 / shrunk);
    const middle = width / 2;
    const balloon = new Path2D();
    balloon.arc(32.5, 32.5, 30.5, Math.PI / 2, -Math.PI / 2);
    balloon.arc(width - 32.5, 32.5, 30.5, -Math.PI / 2, Math.PI / 2);
    balloon.lineTo(middle + 14, 63);
    balloon.lineTo(middle, 79);
    balloon.lineTo(middle - 14, 63);
    balloon.closePath();
    paint(pen, balloon, WHITE, INK, shrunk);
    const size = width === 400 ? 32 : 26;
    write(pen, label, { x: middle, y: 32.5, size, maxWidth: width - 32, weight: 600 });
  });
}

/** Draws the numbered pin of a stop in the day's agenda. */
export function agendaPin(number: Value, colour?: Colour): string {
  const fill = agendaColour(colour);
  return drawPin({ width: 30, height: 46 }, (pen) => {
    paint(pen, teardrop(15, 15, 13.5, 45), fill);
    write(pen, number, { x: 15, y: 16, size: 17, maxWidth: 22, colour: inkOn(fill) });
  });
}

/** Draws a user's pin: their initials on their colour. */
export function userPin(user: PinUser, width = 64, height = 82): string {
  const fill = user.color || WHITE;
  const shrunk = Math.min(width / 30, height / 38);
  return drawPin({ width, height, shrunk }, (pen) => {
    pen.translate((width / shrunk - 30) / 2, height / shrunk - 38);
    paint(pen, teardrop(15, 14.5, 13, 37), fill);
    // The non-joiner keeps two Arabic initials from being written as a word.
    const initials = [...userInitials(user)].join('\u200c');
    write(pen, initials, { x: 15, y: 15, size: 13, maxWidth: 20, colour: inkOn(fill) });
  });
}

/** Draws a tree's pin: its number in the colour of its species, with a dot for its priority. */
export function treePin(
  colour: Colour,
  priority: string | null | undefined,
  treeType: unknown,
  number: Value,
  filtered = false,
): string {
  return drawPin({ width: 25, height: 40 }, (pen) => {
    const dot = disc(20.2, 4.8, 4);
    paint(pen, teardrop(12.5, 13.8, 11.9, 39.3), treeColour(colour, treeType), INK, 1);
    paint(pen, disc(12.5, 13.8, 8.8), WHITE, INK, 0);
    paint(pen, dot, priorityColour(priority) || INK, INK, 0);
    write(pen, number, { x: 12.5, y: 14, size: 11, maxWidth: 15.5, colour: '#139148' });
    if (filtered) {
      // Fading the finished drawing keeps its parts from showing through each other.
      pen.globalCompositeOperation = 'destination-out';
      pen.fillStyle = 'rgb(0 0 0 / 0.5)';
      pen.fillRect(0, 0, 25, 40);
      pen.globalCompositeOperation = 'source-over';
    }
    paint(pen, dot, 'transparent', WHITE, 1.5);
  });
}

/** Draws the pin of one of the company's places, such as a dump, on a label with its name. */
export function staticObjectPin(name: string, colour: Colour): string {
  const width = Math.max(24, Math.ceil(measureText(name, `600 13px ${FONT}`)) + 12);
  const fill = agendaColour(colour);
  return drawPin({ width, height: 55 }, (pen) => {
    const middle = width / 2;
    const label = new Path2D();
    label.roundRect(0.5, 36.5, width - 1, 18, 4);
    paint(pen, label, WHITE, INK, 1);
    write(pen, name, { x: middle, y: 45.2, size: 13, maxWidth: width, weight: 600 });
    paint(pen, teardrop(middle, 11.5, 10.5, 35.5), fill);
    paint(pen, disc(middle, 11.5, 3.6), inkOn(fill), INK, 0);
  });
}

export function officePin(): string {
  return drawPin({ width: 100, height: 140, shrunk: 100 / 33 }, (pen) => {
    // The white edge sets it off from the map at night.
    paint(pen, teardrop(16.5, 17, 15.5, 45.2), INK, WHITE, 1.25);
    drawSymbol(pen, 'home', { x: 16.5, y: 17.5, size: 18, stroke: WHITE });
  });
}

/** Draws the pin for the site of a tree inventory. */
export function homePin(): string {
  return drawPin({ width: 70, height: 70, shrunk: 2 }, (pen) => {
    paint(pen, teardrop(17.5, 13.5, 12.5, 34.2), WHITE);
    drawSymbol(pen, 'home', { x: 17.5, y: 13.8, size: 15, stroke: INK });
  });
}

/** Draws the pin for a marker that has no picture of its own. */
export function plainPin(): string {
  return drawPin({ width: 30, height: 38 }, (pen) => {
    paint(pen, teardrop(15, 14.5, 13, 37), RED);
    paint(pen, disc(15, 14.5, 4.5), WHITE, INK, 0);
  });
}

export function ownLocationDot(): string {
  return drawPin({ width: 20, height: 20 }, (pen) =>
    paint(pen, disc(10, 10, 5), '#5384ED', WHITE, 2),
  );
}
