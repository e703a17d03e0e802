import { Circle, FabricObject, Group, Textbox } from 'fabric';

const RADIUS = 30;
export const LONGEST_NUMBER = 3;

/** Finds the number of a badge, which is a group of exactly a circle and a textbox; undefined for any other object. */
export function labelOf(object: FabricObject | undefined): Textbox | undefined {
  const members = object instanceof Group ? object.getObjects() : [];
  if (members.length !== 2 || !members.some((it) => it instanceof Circle)) return undefined;
  return members.find((it) => it instanceof Textbox);
}

function numberBox(text: string, fontSize: number): Textbox {
  const box = new Textbox(text, {
    width: RADIUS * 2,
    textAlign: 'center',
    fontSize,
    fontFamily: 'Figtree',
    fontWeight: 'bold',
    fill: '#ffffff',
    hasControls: false,
  });
  return box.set('name', 'ITextNumber');
}

export function createBadge(fontSize: number): Group {
  const circle = new Circle({ radius: RADIUS, fill: '#cc4c42', stroke: '#ffffff', strokeWidth: 2 });
  return new Group([circle, numberBox('0', fontSize)]);
}

/** Keeps a badge's number upright, whatever the badge's angle. */
export function keepUpright(object: FabricObject): void {
  labelOf(object)?.set({ angle: -object.angle, visible: true });
}

/** Creates the textbox that lies over a badge while its number is typed, as a text inside a group can't be edited. */
export function createEditableNumberCanvasInput(badge: FabricObject, label: Textbox): Textbox {
  const { left, top, scaleX, scaleY } = badge;
  return numberBox(label.text, label.fontSize).set({
    left,
    top,
    scaleX,
    scaleY,
    hasBorders: false,
    excludeFromExport: true,
  });
}
