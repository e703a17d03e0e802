// Part of the app's interface, not used by its screens.

import { isRecord } from '../records';

export type ValueKind = 'email' | 'text' | 'array' | 'object' | 'number' | 'password';

const email = /^\w+(?:[.-]\w+)*@\w+(?:[.-]\w+)*\.\w{2,10}$/;

/** Patterns that a password must match, by level. */
const passwords: Record<number, RegExp[]> = {
  1: [/[a-z]/i, /\d/],
  2: [/[a-z]/i, /\d/, /.{8}/s],
  3: [/[a-z]/, /[A-Z]/, /\d/, /.{8}/s],
  4: [/[a-z]/, /[A-Z]/, /\d/, /.{8}/s, /[@#$%&!\-_]/],
};

const scores = [/.{9}/s, /[a-z]/, /[A-Z]/, /[1-9]/, /[`"\\'!@#$%^&*()_+\-=[\]{};:|,.<>/?~]/];

export function valid(value: unknown, kind: ValueKind = 'email', level = 0): boolean {
  switch (kind) {
    case 'email':
      return typeof value === 'string' && email.test(value);
    case 'text':
      return typeof value === 'string';
    case 'array':
      return Array.isArray(value);
    case 'object':
      return isRecord(value);
    case 'number':
      return typeof value === 'number';
    case 'password':
      return !!value && (passwords[level] ?? []).every((rule) => rule.test(String(value)));
    default:
      return false;
  }
}

/** How strong a password is, from 0 to 5. */
export function level(password: string): number {
  return scores.filter((rule) => rule.test(password)).length;
}
