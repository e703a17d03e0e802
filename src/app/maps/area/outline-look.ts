import type { MarkerIcon, Polygon } from '../view/view.model';

// The picture from above is the same by day and by night, and so are these colours.
const LINE = '#ffd23f';
const FAULTY_LINE = '#ff5a45';

export function outlineLook(isCrossed: boolean): Omit<Polygon, 'paths'> {
  if (isCrossed) return { strokeColor: FAULTY_LINE, strokeWeight: 3, fillOpacity: 0 };
  return { strokeColor: LINE, strokeWeight: 3, fillColor: LINE, fillOpacity: 0.2 };
}

/** Picture of a corner's handle: a disc whose centre is on the corner. */
export function cornerHandle(): MarkerIcon {
  const canvas = Object.assign(document.createElement('canvas'), { width: 48, height: 48 });
  const pen = canvas.getContext('2d');
  if (pen) {
    Object.assign(pen, { fillStyle: 'white', strokeStyle: '#131313', lineWidth: 4 });
    pen.arc(24, 24, 15, 0, 2 * Math.PI);
    pen.fill();
    pen.stroke();
  }
  return {
    iconUrl: canvas.toDataURL(),
    iconSize: { width: 24, height: 24 },
    iconAnchor: { x: 12, y: 12 },
  };
}
