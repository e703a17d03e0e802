import type { Equipment } from '../../../../server/estimates/records';
import type { TransportRow } from '../../../../server/company/records';
import { isRecord } from '../../core/records';
import type { EquipmentItem, TransportService } from '../../core/transport.service';
import { Raw, omitBy } from './raw';

/** A vehicle or a trailer with the options that are chosen for it. */
export interface Machine extends Partial<EquipmentItem> {
  options: string[];
}

/** The equipment that a crew takes along for a line. */
export interface EquipmentSet {
  vehicle?: Machine;
  trailer?: Machine;
  /** The chosen options of each tool, by the tool's id. */
  tools?: Record<string, string[]>;
}

/** A vehicle or trailer as the server sends it, or as the app has saved it. */
type RawMachine = Raw<TransportRow> & Partial<Machine>;
export type RawEquipment = Raw<Equipment> & {
  vehicle?: RawMachine | null;
  trailer?: RawMachine | null;
};

/** The equipment of a catalogue item, as the server sends it. */
export interface Attachment {
  tool?: Record<string, string[]>;
  transport?: { vehicles?: Choice; trailers?: Choice };
}
interface Choice {
  tool_id: number;
  option: string;
}

/** Finds the company's vehicles and trailers; an unknown id gives an empty record. */
export type TransportLookup = Pick<TransportService, 'getVehicle' | 'getTrailer'>;

/** Reads the equipment of a line; undefined when the set is empty. */
export function getFormattedServiceEquipment(raw: RawEquipment): EquipmentSet | undefined {
  const vehicle = machineOf(raw.equipment || raw.vehicle, raw);
  const trailer = machineOf(raw.attachment || raw.trailer, raw);
  const tools = omitBy(
    raw.equipment_tools_option ?? {},
    (options) => !(options as string[] | null)?.length,
  ) as Record<string, string[]>;
  const set = {
    ...(vehicle && { vehicle }),
    ...(trailer && { trailer }),
    ...(Object.keys(tools).length > 0 && { tools }),
  };
  return Object.keys(set).length > 0 ? set : undefined;
}

function machineOf(raw: RawMachine | null | undefined, set: RawEquipment): Machine | undefined {
  const id = raw?.vehicle_id || raw?._id;
  if (!raw || !id) return undefined;
  const chosen = raw.vehicle_trailer ? set.equipment_attach_option : set.equipment_item_option;
  return {
    _id: Number(id),
    name: raw.vehicle_name ?? raw.name ?? '',
    options: (raw.options || chosen || []).filter(Boolean),
    perHourPrice: Number(raw.vehicle_per_hour_price ?? raw.perHourPrice) || 0,
  };
}

/**
 * Reads the equipment of a catalogue item. A vehicle or trailer that the company no longer has keeps only its options.
 */
export function attachedEquipment(
  { tool, transport: chosen }: Attachment,
  transport: TransportLookup,
): EquipmentSet {
  const options = (choice?: Choice) => (choice?.option ? [choice.option] : []);
  const { vehicles, trailers } = chosen ?? {};
  return {
    tools: isRecord(tool) ? tool : {},
    vehicle: { ...transport.getVehicle(Number(vehicles?.tool_id)), options: options(vehicles) },
    trailer: { ...transport.getTrailer(Number(trailers?.tool_id)), options: options(trailers) },
  };
}

/** Reads a tool, a vehicle or a trailer of the catalogue. */
export function getEquipmentItem(raw: Raw<TransportRow>): EquipmentItem {
  return {
    _id: Number(raw.vehicle_id),
    name: raw.vehicle_name ?? '',
    disabled: raw.vehicle_disabled ?? 0,
    perHourPrice: Number(raw.vehicle_per_hour_price) || 0,
    trailer: Number(raw.vehicle_trailer) || 0,
    tool: raw.vehicle_tool ?? 0,
    options: raw.vehicle_options ?? [],
  };
}
