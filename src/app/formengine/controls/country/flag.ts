import { signal } from '@angular/core';

/** Data URLs by region, in small letters, once `fetchFlags` has brought them. */
const fetched = signal<Partial<Record<string, string>> | null>(null);

/** The Netherlands Antilles have left their dial code to Curaçao, and have no flag any more. */
export const regionOf = (code: string) => (code === 'AN' ? 'CW' : code);

/** The address of a country's flag. */
export function flagOf(code: string): string {
  const region = regionOf(code).toLowerCase();
  return fetched()?.[region] ?? `assets/flags/${region}.svg`;
}

/** Brings all flags in one file, so that they show without network too. */
export async function fetchFlags(): Promise<void> {
  if (fetched()) return;
  const reply = await fetch('assets/flags.json');
  if (reply.ok) fetched.set((await reply.json()) as Record<string, string>);
}
