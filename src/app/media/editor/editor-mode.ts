/** The tool in hand. Texts and turns need no mode of their own. */
export const EditorMode = Object.freeze({
  pending: 'PENDING',
  paint: 'PAINT',
  crop: 'CROP',
  sticker: 'STICKER',
} as const);

export type EditorMode = (typeof EditorMode)[keyof typeof EditorMode];
