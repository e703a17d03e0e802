/*
 * Looks up the colour class and translation key of a lead's priority.
 */
import type { LeadModel } from '../signin/models/lead.model';

/**
 * Without a lead or a known priority the lookup gives undefined, so callers must handle that.
 */
const PRIORITIES: Record<string, { tone: string; text: string } | undefined> = {
  Emergency: { tone: '_danger', text: 'x.emergency' },
  Priority: { tone: '_info', text: 'x.urgent' },
  Regular: { tone: '_ok', text: 'x.regular' },
};

/** The badge of a lead's priority. */
export const priorityBadge = (lead?: Pick<LeadModel, 'priority'>) =>
  PRIORITIES[lead?.priority ?? ''];
