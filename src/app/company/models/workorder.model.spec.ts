/*
 * Checks how a raw work order becomes a model: its status, people, files, schedules and the crews
 * it needs. Each case pairs changes to the shared record with the fields they should give, from a
 * complete order to one with texts for numbers or an unreadable list.
 */
import { cases, exactly } from './formatters.testing';
import {
  bundle,
  climbers,
  crew,
  estimate,
  hiddenPhoto,
  line,
  photo,
  workorder,
} from './records.testing';

describe('Work orders', () => {
  // A line that needs two crews adds one to the count of each. In the nested case below, Climbers
  // are named by the plain line, the line in the bundle and this one, which makes 3, and Ground
  // crew only here, which makes 1. The empty bundle adds nothing, because its empty `items` is
  // used instead of its own crews.
  const both = { ...line, crews: [crew(2, 'Ground crew'), climbers] };

  cases(workorder, (models, raw) => models.getFormattedWorkorder(raw), [
    [
      'a planned one',
      {},
      {
        _id: 60001,
        no: '20001-W',
        statusId: 2,
        status: { woStatusName: 'Confirmed' },
        requireStartForm: true,
        requireFinishForm: false,
        estimator: { fullName: 'Olivia Hart', initials: 'OH' },
        client: { name: 'O’Neill & Sons' },
        lead: { no: '20001-L' },
        estimate: { no: '20001-E' },
        files: [
          { file: photo.full_path, show_client: true },
          { file: hiddenPhoto.full_path, show_client: false },
        ],
        schedules: [
          {
            startDate: '2026-05-08 08:10',
            endDate: '2026-05-08 10:30',
            price: 180,
            team: { members: [{ initials: 'OH' }], equipments: ['Chipper'] },
          },
        ],
      },
    ],
    [
      'inside its estimate',
      { client: undefined, estimate: undefined, schedules: undefined },
      {
        client: exactly({ _id: 10001 }),
        crewNotes: 'Mind the dog',
        lead: undefined,
        teamRequirements: undefined,
      },
    ],
    [
      'crews are counted by lines, not by bundles',
      {
        estimate: { ...estimate, estimates_service: [line, bundle(line, bundle(both)), bundle()] },
      },
      {
        teamRequirements: [
          { name: 'Climbers', value: 3 },
          { name: 'Ground crew', value: 1 },
        ],
      },
    ],
    [
      'all as texts',
      { status: 'On hold', wo_status_id: '3', total_due: '9.50', require_start_form: '0' },
      {
        statusId: 3,
        status: { woStatusId: '3', woStatusName: 'On hold' },
        totalDue: 9.5,
        requireStartForm: false,
      },
    ],
    ['nobody’s', { estimator: '' }, { estimator: { fullName: 'Not assigned' } }],
    [
      'a list of shown files that can’t be read',
      { wo_pdf_files: '["uploads' },
      { workorderPdfFiles: [], files: [{ show_client: false }, { show_client: false }] },
    ],
  ]);
});
