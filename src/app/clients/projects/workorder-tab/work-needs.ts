import type { Attachment, EquipmentSet, Machine } from '../../../company/models/service-equipment';
import type { ServiceModel } from '../../../company/models/service.model';

// What the lines of a project need altogether, each thing once, in the order in which the lines name them. A bundle
// counts by its lines.

type Lines = readonly ServiceModel[] | null | undefined;

const workLines = (lines: Lines): ServiceModel[] =>
  (lines ?? []).flatMap((line) => (line.items?.length ? workLines(line.items) : line));

export function teamRequirements(lines: Lines): string {
  const crews = workLines(lines).flatMap((line) => line.crews ?? []);
  return [...new Set(crews.map(({ name }) => name))].filter(Boolean).join(', ');
}

/** Lists the vehicles and trailers that the lines need. `or` is the word between the options of a machine. */
export function equipments(lines: Lines, or: string): string {
  const machine = ({ name, options }: Partial<Machine> = {}): string => {
    const chosen = Array.isArray(options) ? options.join(or) : '';
    return name && chosen ? `${name} (${chosen})` : (name ?? '');
  };
  const sets = setsOf(lines).map(({ vehicle, trailer }) =>
    [machine(vehicle), machine(trailer)].filter(Boolean).join(' '),
  );
  return listed(countOf(sets), (count) => ` x${count}`);
}

export function tools(lines: Lines): string {
  const chosen = setsOf(lines).flatMap((set) => Object.values(set.tools ?? set.tool ?? {}).flat());
  return listed(countOf(chosen), (count) => ` (x${count})`);
}

export function addons(lines: Lines): string {
  const totals = new Map<string, { quantity: number; unit: string }>();
  for (const { addon, qty } of workLines(lines).flatMap((line) => line.addons ?? [])) {
    const quantity = Number.parseFloat(String(qty));
    if (!addon?.name || Number.isNaN(quantity)) continue;
    const { quantity: before = 0, unit = addon.unit } = totals.get(addon.name) ?? {};
    totals.set(addon.name, { quantity: before + quantity, unit });
  }
  return [...totals]
    .map(([name, { quantity, unit }]) => {
      const amount = quantity.toFixed(8).replace(/\.?0+$/, '');
      return `${name} (${[amount, unit].filter(Boolean).join(' ')})`;
    })
    .join(', ');
}

/** The sets of equipment of all lines. Older records name their tools as an item of the catalogue does, in `tool`. */
const setsOf = (lines: Lines): (EquipmentSet & Pick<Attachment, 'tool'>)[] =>
  workLines(lines).flatMap((line) => line.equipments ?? []);

function countOf(texts: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const text of texts) if (text) counts.set(text, (counts.get(text) ?? 0) + 1);
  return counts;
}

const listed = (counts: Map<string, number>, times: (count: number) => string): string =>
  [...counts].map(([text, count]) => (count > 1 ? text + times(count) : text)).join(', ');
