/**
 * The basic types of the records that the company server sends. Each subject declares its records in
 * its own records.ts. The app reads these files by `import type`, so they hold types only and import
 * only one another. For all of them:
 *
 * - Twin names (`id` and `lead_id`, `address` and `lead_address`) both go out, with the same value.
 * - Types are meant strictly: a `Flag` is a number, a `TextFlag` a text.
 * - Times without a zone are in the company's time zone; money is in currency units, rounded to cents.
 * - Lists are never missing or null.
 */

export type Flag = 1 | 0;
export type TextFlag = '1' | '0';
export type Day = string; // "YYYY-MM-DD"
export type DateTime = string; // "YYYY-MM-DD HH:mm:ss"
export type Clock = string; // "HH:mm:ss"
export type Path = string; // server path: begins with "uploads/", no address in front, no query
export type Url = string; // full address
export type Html = string;
export type JsonText = string;
