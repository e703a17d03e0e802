/** The editor's active tool. Texts and rotations need no mode of their own. */
export const EditorMode = Object.freeze({
  pending: 'PENDING',
  paint: 'PAINT',
  crop: 'CROP',
  sticker: 'STICKER',
} as const);

export type EditorMode = (typeof EditorMode)[keyof typeof EditorMode];
