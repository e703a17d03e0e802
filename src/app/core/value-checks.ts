/** Without its blanks, those inside too; tabs and line breaks stay. */
export const trim = (text?: string | null) => (text ?? '').replaceAll(' ', '');

/** Keeps letters of any script, digits and white space. */
export const removeSpecials = (text: string) => text.replace(/[^\p{L}\p{M}\p{Nd}\s]/gu, '');

/** Nothing but blanks and signs: what a mask leaves in a field that wasn't filled. */
export const isEmpty = (text?: string | null) => !removeSpecials(trim(text));

/** A whole number, as a text. */
export const isNumeric = (text: string) => /^-?\d+$/.test(text);

export const isArrayIsEmpty = (value: unknown) => Array.isArray(value) && !value.length;
