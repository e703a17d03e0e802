/** Removes all blanks, those inside too; tabs and line breaks stay. */
export const trim = (text?: string | null) => (text ?? '').replaceAll(' ', '');

/** Removes all characters but letters of any script, digits and white space. */
export const removeSpecials = (text: string) => text.replace(/[^\p{L}\p{M}\p{Nd}\s]/gu, '');

/** Whether a text holds nothing but blanks and signs, as a mask leaves them in a field that wasn't filled. */
export const isEmpty = (text?: string | null) => !removeSpecials(trim(text));

const localPart = /[^\s<>()[\]\\.,;:@"]+(?:\.[^\s<>()[\]\\.,;:@"]+)*|".+"/;
const domain = /\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[\p{L}\p{M}\d-]+\.)+[\p{L}\p{M}]+/u;
const email = new RegExp(`^(?:${localPart.source})@(?:${domain.source})$`, 'u');

export const isEmail = (value: unknown) => email.test(String(value));

/** Removes all white space, for the id of an element that is made from a name. */
export const removeSpace = (value: unknown) => String(value ?? '').replace(/\s+/g, '');

// Part of this file's interface, not used by the app's screens.

/** Whether a text is a whole number. */
export const isNumeric = (text: string) => /^-?\d+$/.test(text);

export const isArrayIsEmpty = (value: unknown) => Array.isArray(value) && !value.length;
