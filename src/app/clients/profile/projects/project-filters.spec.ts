/*
 * Checks `filteredProjects` against five small projects, by address and by the statuses of lead,
 * estimate, work order and invoices. Filters that are set together must all match.
 */
import { expect, test } from 'vitest';
import type { ClientProject } from '../client-profile.service';
import { addressText, filteredProjects, type ProjectFilters } from './project-filters';

const project = (_id: number, fields: object) => ({ _id, statusId: 1, ...fields }) as ClientProject;

const projects = [
  project(1, { address: '40 Elm Street', addressName: 'Summer house' }),
  project(2, { address: '40 elm street' }),
  project(3, { address: '140 Elm Street', addressName: 'Home' }),
  project(4, { address: '', statusId: 2 }),
  project(5, {
    address: '8 Court',
    estimate: {
      statusId: 6,
      workorder: { statusId: 7 },
      invoices: [{ statusId: 1 }, { statusId: 8 }],
    },
  }),
];

// The first address filter is "Summer house: 40 Elm Street" and also finds project 2, which has no
// name. Project 3 stays out, since "140 elm street" doesn't follow the colon with 40.
test.each<[ProjectFilters, number[]]>([
  [{}, [1, 2, 3, 4, 5]],
  [{ address: addressText(projects[0]) }, [1, 2]],
  [{ address: addressText(projects[1]) }, [1, 2]],
  [{ address: addressText(projects[2]) }, [3]],
  [{ leadStatusId: 2 }, [4]],
  [{ estimateStatusId: 6, workorderStatusId: 7, invoiceStatusId: 8 }, [5]],
  [{ estimateStatusId: 6, leadStatusId: 2 }, []],
])('%o', (filters, ids) => {
  expect(filteredProjects(projects, filters).map(({ _id }) => _id)).toEqual(ids);
});
