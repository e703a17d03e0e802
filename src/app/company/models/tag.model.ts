import type { Tag } from '../../../../server/company/records';
import type { Raw } from './raw';

/** A tag that clients and leads can be sorted by. */
export interface TagModel {
  id: number;
  name: string;
}

export function getFormattedTag(raw: Raw<Tag>): TagModel {
  return { id: Number(raw.tag_id || raw.id), name: raw.text || raw.name || '' };
}
