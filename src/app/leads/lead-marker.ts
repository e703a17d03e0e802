import { convertAddress } from '../core/text';
import type { LatLng } from '../maps/map-marker';
import type { StoredMarker, StoredMetaData } from '../maps/markers/markers.base';
import { UNASSIGNED } from '../maps/pins/pin-ids';
import { daysOld, type LeadModel, type RawLead } from '../company/models/lead.model';

/** The data that a lead's marker is made from, as the server lists leads for the map. */
export type MappedLead = Pick<
  RawLead,
  | 'id'
  | 'no'
  | 'address'
  | 'city'
  | 'state'
  | 'zip'
  | 'call'
  | 'priority'
  | 'date_created'
  | 'lead_date_created'
> & {
  /** The lead's latitude. Without a position its marker stands at the office. */
  latitude?: number | string | null;
  longitude?: number | string | null;
  client?: { name?: string | null; workorders_count?: number | null } | null;
  /** The lead's estimator; null or an empty list for nobody. */
  estimator?: { id?: number | null; color?: string | null } | unknown[] | null;
  status?: { id?: number | null } | null;
  /** The services, products and bundles that the client asks for. */
  services?: { id?: number | null }[] | null;
  tags?: { id?: number | null }[] | null;
};

/** The data of a lead's marker that the map's filters check. */
export interface LeadPin extends StoredMetaData {
  tab: 'lead';
  no: string;
  address: string;
  clientName: string;
  /** Id of the lead's estimator, or -1 for nobody. */
  estimatorId: number;
  statusId: number;
  /** The day on which the lead was made, as "YYYY-MM-DD"; empty when it isn't known. */
  date_created: string;
  services: number[];
  tags: number[];
  priority: string;
}

export const PIN_LOOK = { iconSize: { width: 30, height: 38 }, iconAnchor: { x: 15, y: 38 } };

const WHITE = '#ffffff';
const idsOf = (records: { id?: number | null }[] | null | undefined) =>
  (records ?? []).flatMap(({ id }) => id ?? []);

/** Makes a lead's marker. `today`: the day in the company's time zone, as "YYYY-MM-DD". */
export function leadMarker(lead: MappedLead, office: LatLng, today: string): StoredMarker<LeadPin> {
  const { client, call, priority } = lead;
  const id = `lead${lead.id}`;
  const estimator = Array.isArray(lead.estimator) ? null : lead.estimator;
  const colour = estimator?.color?.toLowerCase() === WHITE ? UNASSIGNED : estimator?.color;
  const created = (lead.lead_date_created || lead.date_created || '').slice(0, 10);
  const days = created ? daysOld(created, today) : 0;
  return {
    ...PIN_LOOK,
    mId: id,
    id,
    coordinate: {
      lat: Number(lead.latitude) || office.lat,
      lng: Number(lead.longitude) || office.lng,
    },
    metaData: {
      id,
      tab: 'lead',
      no: lead.no ?? '',
      address: convertAddress(lead.address, lead.city, lead.state, lead.zip),
      clientName: client?.name ?? '',
      estimatorId: estimator?.id ?? -1,
      statusId: lead.status?.id ?? -1,
      date_created: created,
      services: idsOf(lead.services),
      tags: idsOf(lead.tags),
      priority: priority ?? '',
      iconUrl: 'leadPin',
      iconUrlParams: [
        colour ?? '',
        !!estimator,
        call ?? 0,
        client?.workorders_count ?? 0,
        priority ?? '',
        days,
      ],
    },
  };
}

/** Converts a lead that was opened by itself to the form that the map's leads have. */
export function asMappedLead(lead: LeadModel): MappedLead {
  const items = [...lead.services, ...lead.products, ...lead.bundles];
  return {
    id: lead._id,
    no: lead.no,
    latitude: lead.latitude,
    longitude: lead.longitude,
    address: lead.address,
    city: lead.city,
    state: lead.state,
    zip: lead.zip,
    date_created: lead.dateCreated,
    client: { name: lead.client?.name, workorders_count: lead.client?.workordersCount },
    estimator: lead.estimatorId ? { id: lead.estimatorId, color: lead.estimator.color } : null,
    status: { id: lead.statusId },
    services: items.map(({ serviceId }) => ({ id: serviceId })),
    tags: lead.tags,
    priority: lead.priority,
    call: lead.isCallClient,
  };
}
