/*
 * Checks which latitude an update's body ends up with, given a saved address that has a position.
 */
import { placeFields } from '../company/models/saved-fields';
import { withSavedPosition } from './saved-position';

const saved = {
  lead_address: '12 Quarry Lane',
  lead_city: 'Ayr',
  latitude: 43.28,
  longitude: -80.45,
};

it.each([
  ['a correction that nobody finds', { lead_address: '12 Quarry Lane, Lot 9' }, 43.28],
  ['another house', { lead_address: '14 Quarry Lane' }, 0],
  ['another town', { lead_address: '12 Quarry Lane', lead_city: 'Barrie' }, 0],
  ['a house that was found', { latitude: 43.3, longitude: -80.5, lead_address: '9 Elm' }, 43.3],
  ['a change of something else', { lead_priority: 'Priority' }, 0],
])('%s is saved with its own position or with none', (_, change, latitude) => {
  // Zero stands for no position here. Only the row of the found house overwrites it, so its 43.3
  // must survive the saved 43.28.
  const body = { latitude: 0, longitude: 0, ...change };
  expect(withSavedPosition(body, saved, placeFields).latitude).toBe(latitude);
});
