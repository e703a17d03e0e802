/*
 * Checks how raw estimates become the model for display and the draft for the editor. The tables
 * change a few fields of one sample estimate and compare only the parts of the result that matter
 * to the case. They cover sums, taxes, nested service lines, contacts, files and the property
 * scheme. The last table repeats the draft with both options switched on, since these change the
 * recipients and the visibility of files.
 */
import { cases, exactly, formatters } from './formatters.testing';
import {
  bundle,
  calculate,
  client,
  estimate,
  file,
  hiddenPhoto,
  invoice,
  line,
  photo,
  scheme,
  treeLine,
  workorder,
} from './records.testing';

/**
 * Replaces only the amount due and keeps the other sums of the sample. Amounts of a cent either
 * way count as rounding, so -0.01 must give 0, but 0.02 has to stay 0.02.
 */
const due = (total_due: unknown) => ({ calculate: { ...calculate, total_due } });
/**
 * The formatter appends the current time in milliseconds to the address of the scheme, so the 13
 * digits can only be matched by a pattern.
 */
const picture = (path: string) => expect.stringMatching(`^${path}\\?\\d{13}$`);

describe('Estimates', () => {
  // The sums of the confirmed estimate fit together: 200 less the discount of 20 is 180, with
  // 17.55 of tax 197.55, and after a payment of 50 there are 147.55 due. Without `calculate` the
  // sums come from the record's own fields, and a null `tax_value` gives way to
  // `estimate_tax_value`. With paths alone, the scheme under "tmp" is skipped and "Scheme.png" is
  // found despite its capital letter. For a client without contacts, the lead's contact comes
  // before the primary one.
  cases(estimate, (models, raw) => models.getFormattedEstimate(raw), [
    [
      'a confirmed one',
      { workorder: { ...workorder, client: undefined, estimate: undefined }, invoices: [invoice] },
      {
        _id: 30001,
        statusId: 6,
        statusName: 'Confirmed',
        estimator: { fullName: 'Olivia Hart' },
        discount: { amount: 10, isPercent: true, total: 20, comment: 'Spring' },
        calculation: {
          total: 197.55,
          totalPaid: 50,
          totalDue: 147.55,
          totalServices: 180,
          totalClearServices: 200,
        },
        tax: { name: 'HST', value: 13, rate: 1.13, total: 17.55 },
        client: { _id: 10001 },
        lead: { _id: 20001 },
        workorder: { _id: 60001 },
        invoices: [{ _id: 50001 }],
        crews: [{ name: 'Climbers' }],
      },
    ],
    [
      'a line with all its costing',
      { estimates_service: [line] },
      {
        items: [
          {
            _id: 40001,
            price: 150,
            suggested: 150,
            time: 2,
            travelTime: 0.5,
            crewIds: [1],
            is_additional_work: true,
            class: { id: 1, name: 'Tree care' },
            expenses: [{ title: 'Permit', amount: 20 }],
            equipments: [{ vehicle: { _id: 1, options: ['55 ft'] }, tools: { 10: ['14 in'] } }],
            files: [{ show_client: true }, { show_client: false }],
          },
        ],
      },
    ],
    [
      'a tree in a bundle in a bundle',
      { estimates_service: [bundle(bundle(treeLine))] },
      {
        items: [
          {
            type: 'bundle',
            items: [
              {
                type: 'bundle',
                items: [
                  {
                    name: 'Tree 4, red oak',
                    TI: { number: '4', treeSpecies: 6, workTypes: [2] },
                    files: [{ show_client: true }, { show_client: false }],
                  },
                ],
              },
            ],
          },
        ],
      },
    ],
    [
      'sums as texts beside the other fields',
      {
        calculate: undefined,
        total_with_tax: '99.50',
        total_due: '0.01',
        tax_value: null,
        estimate_tax_value: '5.000',
      },
      { calculation: { total: 99.5, totalDue: 0 }, tax: { value: 5 } },
    ],
    ['a cent too much is paid', due(-0.01), { calculation: { totalDue: 0 } }],
    ['two cents are due', due(0.02), { calculation: { totalDue: 0.02 } }],
    [
      'a discount in money',
      { discount: { discount_amount: '20', discount_percents: '0' } },
      { discount: { amount: 20, isPercent: false } },
    ],
    [
      'nobody’s, and of no date',
      { user: null, date_created: null },
      {
        estimator: { _id: null, fullName: 'Non attribué' },
        dateCreated: expect.stringMatching(/^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/),
      },
    ],
    [
      'a client without contacts gets the lead’s',
      { client: { ...client, contacts: undefined } },
      { client: { contacts: [{ _id: 15002 }, { _id: 15001 }] } },
    ],
    [
      'the scheme is no file',
      {},
      {
        scheme: picture(scheme.full_path),
        files: [
          { id: photo.id, ext: 'jpg', show_client: true },
          { id: hiddenPhoto.id, show_client: false },
        ],
      },
    ],
    [
      'files by their paths alone',
      {
        client_files: [],
        files: ['uploads/tmp/scheme.png', 'uploads/Scheme.png', photo.full_path],
      },
      {
        scheme: picture('uploads/Scheme.png'),
        files: [{ file: photo.full_path, show_client: true }],
      },
    ],
    [
      'the scheme of the PDF wins',
      { estimate_pdf_files: ['uploads/scheme_2.png'] },
      { scheme: picture('uploads/scheme_2.png') },
    ],
  ]);

  // Stands outside the table because it has to change the formatters' own list of removed files
  // before it reads the estimate.
  it('doesn’t show a scheme that the user has removed', () => {
    const models = formatters();
    // The list holds full addresses while the estimate has paths, so a scheme counts as removed if
    // an address ends with its path.
    models.filesToRemoveOnEstUpdate.push(scheme.url);
    expect(models.getFormattedEstimate(estimate).scheme).toBeUndefined();
  });
});

describe('Drafts', () => {
  // The expected part of a gallery file that says whether the user may delete it.
  const deletable = (allowDelete: boolean) => ({ galleryActions: { allowDelete } });

  // Neither option is set here, so the recipients are the draft's own. Several cases tell an empty
  // list from a missing one: empty `tags` must not bring back the lead's tags, and empty uploads
  // must still hide the saved files. An empty `presave_scheme`, on the other hand, counts as no
  // scheme, and the files are searched instead. A tax value of 0 keeps "No tax" chosen, while an
  // undefined one leaves the draft without a tax.
  cases(estimate, (models, draft) => models.getFormattedEstimateDraft({ draft }), [
    [
      'the server’s',
      { estimate_id: null, phones: [7055550101, '0555550102'], send: true, sendsms: false },
      {
        _id: null,
        phones: ['7055550101', '0555550102'],
        emails: ['maeve@example.com'],
        isSendEmail: true,
        isSendSms: false,
        discount: { amount: 10, isPercent: true },
        tags: [{ id: 3, name: 'Storm' }],
        scheme: { result: scheme.full_path, id: scheme.id },
        items: [{ files: [{ url: photo.url }, { url: hiddenPhoto.url }] }, { type: 'bundle' }],
      },
    ],
    [
      'a tax that the prices contain',
      { tax_value: '13.000', tax_label: '', estimate_hst_disabled: '2' },
      { tax: { value: 13, title: 'HST (13%)', isInclude: true } },
    ],
    [
      '“No tax” stays chosen',
      { tax_name: 'No tax', tax_value: 0, tax_rate: 1, tax_label: '' },
      { tax: { title: 'No tax (0%)', isInclude: false } },
    ],
    [
      'just begun',
      {
        tax_value: undefined,
        discount: undefined,
        client_files: [],
        client_files_entity: [],
        presave_scheme: [],
      },
      { tax: undefined, discount: { total: 0 }, scheme: exactly({}), clientFiles: [] },
    ],
    ['all tags taken off', { tags: [] }, { tags: [] }],
    [
      'a scheme in the making',
      { presave_scheme: { result: 'uploads/tmp/a.png' } },
      { scheme: exactly({ result: 'uploads/tmp/a.png' }) },
    ],
    [
      'signature and scheme can’t be deleted',
      { client_files: [photo, file(80004, 'signature.png'), scheme] },
      { clientFiles: [{ ...deletable(true), ext: 'jpg' }, deletable(false), deletable(false)] },
    ],
    [
      'uploads hide the other files',
      { pre_uploaded_client_files: [{ uuid: 7, filepath: 'uploads/a.jpg' }] },
      {
        clientFiles: [
          {
            ...deletable(true),
            uuid: '7',
            projectFileData: { entityType: 'estimate', entityId: 30001 },
          },
        ],
      },
    ],
    ['also when the last is gone', { pre_uploaded_client_files: [] }, { clientFiles: [] }],
  ]);

  // With `useLeadContact` the draft's former recipients are dropped altogether: if the contact has
  // no e-mail, the list is empty and doesn't fall back to the old one. `setFiles` hands the files
  // of the client's PDF to the service lines, which is how a hidden photo gets `show_client:
  // false`.
  cases(
    estimate,
    (models, draft) =>
      models.getFormattedEstimateDraft({ draft, setFiles: true, useLeadContact: true }),
    [
      [
        'a saved estimate goes to the lead’s contact, who has no e-mail',
        {},
        { emails: [], phones: ['0555550102'] },
      ],
      [
        'its hidden photos stay hidden',
        { estimates_service: [line] },
        { items: [{ files: [{ show_client: true }, { show_client: false }] }] },
      ],
    ],
  );
});
