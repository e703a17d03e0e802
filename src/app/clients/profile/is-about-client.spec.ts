/*
 * Checks which screen addresses count as being about client 7 with project 12. Near misses, such
 * as client 8 or an invoice path with 12 and 34 swapped, make sure that the id is read from its
 * right place.
 */
import { expect, test } from 'vitest';
import type { ClientModel } from '../../company/models/client.model';
import { isAboutClient } from './is-about-client';

/**
 * Holds only the two fields that the function reads, hence the cast.
 */
const client = { _id: 7, leads: [{ _id: 12 }] } as ClientModel;

test.each([
  ['/estimator/client/profile/7?tab=2', true],
  ['/estimator/client/profile/8?tab=2', false],
  ['/estimator/client/project/lead/12', true],
  ['/estimator/client/project/invoice/12/34', true],
  ['/estimator/client/project/invoice/34/12', false],
  ['/estimator/lead/create?client_id=7', true],
  ['/estimator/client/create?client_id=8', false],
  ['/estimator/fill/estimate/7', true],
  ['/estimator/fill/invoice?client_id=7', true],
  ['/estimator/tree_inventory/7', true],
  ['/estimator/client/list', false],
  ['/estimator/lead/list?client=7', false],
])('%s: %s', (address, isAbout) => {
  expect(isAboutClient(address, client)).toBe(isAbout);
});
