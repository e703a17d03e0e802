import { Circle, FabricObject, Group, Textbox } from 'fabric';

const RADIUS = 30;
export const LONGEST_NUMBER = 3;

/** The number of a badge, which is a group of exactly a circle and a textbox. Nothing for any other object. */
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

/** A badge's number stays upright, however the badge is turned. */
export function keepUpright(object: FabricObject): void {
  labelOf(object)?.set({ angle: -object.angle, visible: true });
}

/** A text can't be typed into inside a group, so this one lies over the badge meanwhile. */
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
