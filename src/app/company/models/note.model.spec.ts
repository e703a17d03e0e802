/*
 * Checks the conversion of a server's note: each row names a case, the fields it sets and the
 * members it expects.
 */
import { cases } from './formatters.testing';
import { note, photo } from './records.testing';

describe('Notes', () => {
  // 'orders/Workorder' matches because a subject's name may occur anywhere in the type; a null
  // `lead_id` becomes 0 through `Number`.
  cases(note, (models, raw) => models.getFormattedNote(raw), [
    [
      'about an invoice, with a photo',
      {},
      {
        _id: 90001,
        subjectType: 'invoice',
        invoiceNo: '20001-I',
        text: 'Sent again',
        user: { fullName: 'Olivia Hart' },
        files: [{ type: 'image', url: photo.full_path, name: 'Oak.north.jpg' }],
      },
    ],
    [
      'a subject by a longer name',
      { subject_type: 'orders/Workorder' },
      { subjectType: 'workorder' },
    ],
    [
      'by the system, about nothing',
      { user: null, lead_id: null, subject_type: '', subject_id: null, subject: null },
      { user: undefined, leadId: 0, subjectType: '', invoiceNo: undefined },
    ],
  ]);
});
