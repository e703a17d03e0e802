/*
 * Reads a raw crew into a model in which every field has a value, so that missing texts become
 * empty and missing numbers 0.
 */
import type { Crew } from '../../../../server/company/records';
import type { Raw } from './raw';

/** A kind of crew with its price per hour. */
export interface CrewModel {
  _id: number;
  name: string;
  fullName: string;
  color: string;
  rate: number;
  leaderId: number;
  priority: number;
  returnPriority: number;
  status: number;
  weight: number;
}

/**
 * Only the id has no fallback: without `crew_id` it is NaN, whereas an unreadable rate such as
 * "abc" becomes 0.
 */
export function getFormattedCrew(raw: Raw<Crew>): CrewModel {
  return {
    _id: Number(raw.crew_id),
    name: raw.crew_name ?? '',
    fullName: raw.crew_full_name ?? '',
    color: raw.crew_color ?? '',
    rate: Number(raw.crew_rate) || 0,
    leaderId: Number(raw.crew_leader) || 0,
    priority: Number(raw.crew_priority) || 0,
    returnPriority: Number(raw.crew_return_priority) || 0,
    status: Number(raw.crew_status) || 0,
    weight: Number(raw.crew_weight) || 0,
  };
}
