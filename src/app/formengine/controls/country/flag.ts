import { signal } from '@angular/core';

/** Data URLs of the flags by region code in lower case, once `fetchFlags` has loaded them. */
const fetched = signal<Partial<Record<string, string>> | null>(null);

/** The region code for a country's name and flag. The former Netherlands Antilles use those of Curaçao. */
export const regionOf = (code: string) => (code === 'AN' ? 'CW' : code);

/** URL of a country's flag. */
export function flagOf(code: string): string {
  const region = regionOf(code).toLowerCase();
  return fetched()?.[region] ?? `assets/flags/${region}.svg`;
}

/** Loads all flags in one file, so that they are available offline. */
export async function fetchFlags(): Promise<void> {
  if (fetched()) return;
  const reply = await fetch('assets/flags.json');
  if (reply.ok) fetched.set((await reply.json()) as Record<string, string>);
}
