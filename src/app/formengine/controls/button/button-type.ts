/**
 * Pairs the looks of a button with their union type.
 */
export const WButtonType = {
  PRIMARY: 'primary',
  SECONDARY: 'secondary',
  DANGER: 'danger',
  WARNING: 'warning',
  LIGHT: 'light',
} as const;
export type WButtonType = (typeof WButtonType)[keyof typeof WButtonType];
