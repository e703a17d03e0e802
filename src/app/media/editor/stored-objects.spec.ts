/*
 * Checks what safeObjects lets through from a stored drawing: the spec puts unsound objects or
 * fields beside a plain rectangle and expects just the sound part back, at the top level and
 * inside a group.
 */
import { safeObjects } from './stored-objects';

const RECT = { type: 'Rect', width: 5 };
const group = (...objects: object[]) => ({ type: 'Group', objects });
const IMAGE = { type: 'Image', src: 'https://elsewhere.example/a.png' };

describe('the objects of a stored drawing', () => {
  it.each<[string, unknown]>([
    ['an image', IMAGE],
    ['a group of images', group(IMAGE)],
    ['groups inside each other', group(group(RECT))],
    ['an endless text', { type: 'Textbox', text: 'a'.repeat(100_000) }],
    ['a text that is none', { type: 'i-text', text: IMAGE }],
    ['a path that is none', { type: 'Path', path: [['M', 0, 'x']] }],
    ['nothing', null],
  ])('are read without %s', (_, object) => {
    // RECT has to come first: the endless text costs 100,000 * 20 = 2,000,000, which is subtracted
    // although the text is refused, so nothing after it would fit the budget.
    expect(safeObjects([RECT, object])).toEqual([RECT]);
  });

  it.each<[string, object]>([
    ['an address', { fill: { type: 'pattern', source: IMAGE.src }, clipPath: IMAGE, any: IMAGE }],
    ["a method's name", { render: 1 }],
    ['what takes for ever to draw', { strokeDashArray: [1e-4], scaleX: 1e12, shadow: {} }],
  ])('lose fields with %s', (_, fields) => {
    const stored = { ...RECT, ...fields };
    expect(safeObjects([stored, group(stored)])).toEqual([RECT, group(RECT)]);
  });

  it('are all kept when they are hundreds of long strokes, but not when they are countless', () => {
    const stroke = { type: 'Path', fill: null, path: Array(500).fill(['Q', 1, 2, 3, 4]) };
    // 300 strokes cost 300 * (50 + 500) = 165,000 of the 300,000.
    expect(safeObjects(Array(300).fill(stroke))).toEqual(Array(300).fill(stroke));
    // At 50 each, 6,000 rectangles use up the budget.
    expect(safeObjects(Array(100_000).fill(RECT)).length).toBeLessThan(10_000);
  });
});
