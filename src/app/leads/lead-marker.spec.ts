/*
 * Checks that leadMarker gives equal markers for both forms of a lead, and what it falls back to
 * without a position or an estimator.
 */
import { getFormattedLead, type RawLead } from '../company/models/lead.model';
import { formatters } from '../company/models/formatters.testing';
import { client, lead } from '../company/models/records.testing';
import { asMappedLead, leadMarker, type MappedLead } from './lead-marker';

const office = { lat: 44, lng: -79 };
const raw = { ...lead, client };
/**
 * Changes are laid over the full record, and the day is fixed so that the age in the pin can't
 * vary.
 */
const marker = (changes: MappedLead = {}) =>
  leadMarker({ ...raw, ...changes }, office, '2026-05-06');

it('looks the same for a lead of the list and for one that was opened by itself', () => {
  const opened = getFormattedLead(raw as RawLead, formatters());
  expect(leadMarker(asMappedLead(opened), office, '2026-05-06')).toEqual(marker());
  // The last number is the age in days, from 2026-05-04 to 2026-05-06.
  expect(marker()).toMatchObject({
    mId: 'lead20001',
    coordinate: { lat: 44.36, lng: -79.55 },
    metaData: {
      address: '9 Lake Road, Fernhollow, ON',
      date_created: '2026-05-04',
      estimatorId: 1,
      services: [101],
      iconUrlParams: [lead.estimator?.color, true, 0, 1, 'Regular', 2],
    },
  });
});

it('stands at the office without a position, and is green when nobody or a white user has it', () => {
  // An empty list stands for nobody, which gives the id -1.
  const lost = marker({ latitude: 0, longitude: 0, estimator: [] });
  expect(lost.coordinate).toEqual(office);
  expect(lost.metaData.estimatorId).toBe(-1);
  expect(lost.metaData.iconUrlParams?.slice(0, 2)).toEqual(['', false]);
  // The colour is compared in lower case, so capitals match as well. Only the colour is replaced;
  // the flag for an estimator stays true.
  const white = marker({ estimator: { id: 3, color: '#FFFFFF' } });
  expect(white.metaData.iconUrlParams?.slice(0, 2)).toEqual(['#00E64D', true]);
});
