/** Writes assets/flags.json: all flags as data URLs by the codes of their countries, so that they come in one request. */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';

const folder = new URL('../node_modules/flag-icons/flags/4x3/', import.meta.url);

const flags = readdirSync(folder)
  .filter((file) => /^..\.svg$/.test(file))
  .map((file) => {
    const svg = readFileSync(new URL(file, folder), 'utf8').replace(/\s+/g, ' ');
    const url = `data:image/svg+xml,${svg.replace(/[%#]/g, encodeURIComponent)}`;
    return [file.slice(0, 2), url];
  });
writeFileSync(
  new URL('../src/assets/flags.json', import.meta.url),
  JSON.stringify(Object.fromEntries(flags)),
);
