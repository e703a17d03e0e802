/** The forms that the seed company has created. */
import type { FormComponent, FormDescriptor } from '../records.ts';

/**
 * The picked fields say when and where a form is due; the others describe its content.
 */
export interface SeedForm extends Pick<FormDescriptor, 'entity' | 'used_as' | 'mandatory'> {
  title: string;
  /** User who has to fill the form; without a name, everybody. */
  user?: string;
  /**
   * With "pdf", the form service adds the address of a page for the form to the definition that it
   * sends.
   */
  display?: 'pdf';
  /**
   * The order counts: missing fields are reported, and answers printed, in the order of this list.
   */
  components: FormComponent[];
}

/**
 * Type and key are left out because they are arguments of their own, so settings can't replace
 * them by accident.
 */
type Settings = Omit<FormComponent, 'type' | 'key'>;

/**
 * Works in two steps: the first call fixes the type and its usual settings, the second makes a
 * field. Later settings win, so a note made with rows 5 has 5 rows instead of 3. The merge is
 * shallow: a setting that is an object replaces the earlier object as a whole.
 */
const field =
  (type: string, fixed: Settings = {}) =>
  (key: string, label: string, more: Settings = {}): FormComponent => ({
    type,
    key,
    label,
    input: true,
    ...fixed,
    ...more,
  });

const line = field('textfield');
const note = field('textarea', { rows: 3 });
const count = field('number');
/**
 * A required box has to be ticked, as missingIn takes false for an answer in other types but not
 * in a checkbox.
 */
const tick = field('checkbox');
const sign = field('signature', { footer: 'Sign above' });
/**
 * Without a time, the answer is printed as its first ten characters and isn't converted to the
 * company's time.
 */
const day = field('datetime', { format: 'yyyy-MM-dd', enableTime: false });
/**
 * The answers are the words "yes" and "no", not booleans, so conditions compare with those words.
 * The call works above the place of choices because function declarations are hoisted; an arrow
 * function in a const would fail here.
 */
const yesNo = field('radio', { values: choices('Yes', 'No'), inline: true });

/**
 * The choices differ for each field, so the maker is built anew in each call. A select has its
 * choices under data, the other types directly under values; the code that prints answers looks in
 * both places.
 */
const oneOf = (key: string, label: string, names: string[], more: Settings = {}) =>
  field('select', { widget: 'choicesjs', data: { values: choices(...names) } })(key, label, more);
/**
 * The answer is an object with a boolean for each choice, such as helmet: true, and so several can
 * be ticked.
 */
const someOf = (key: string, label: string, names: string[], more: Settings = {}) =>
  field('selectboxes', { values: choices(...names) })(key, label, more);

/**
 * Values derive from labels: "Needs repair" becomes "needs_repair". Whoever rewords a label also
 * changes its value, and has to adapt each condition that compares with it.
 */
function choices(...labels: string[]) {
  return labels.map((label) => ({ label, value: label.toLowerCase().replaceAll(' ', '_') }));
}

/**
 * The row itself takes no answer, and its fields keep their answers beside those outside the row.
 * The fields share a width of 12, so two get 6 each; a number that divides 12 gives whole widths.
 */
const columns = (key: string, ...fields: FormComponent[]): FormComponent => ({
  type: 'columns',
  key,
  input: false,
  columns: fields.map((one) => ({ components: [one], width: 12 / fields.length, size: 'md' })),
});
/**
 * Shows HTML and takes no answer, so it is neither missing nor printed.
 */
const text = (key: string, html: string): FormComponent => ({
  type: 'content',
  key,
  input: false,
  html,
});

/**
 * Meant to be spread into settings. It fits together with a condition, as they set different
 * properties, and then the field is required only while it is shown. A field with a further rule,
 * such as a minimum, has to write out the whole validate object.
 */
const required = { validate: { required: true } };
/**
 * Shows a field only while the field with the given key has the given answer, which is the derived
 * value and not the label: "needs_repair".
 */
const when = (key: string, eq: string): Settings => ({
  conditional: { show: true, when: key, eq },
});

/**
 * Returns HTML for a content field, which embeds the YouTube player for one video.
 */
const video = (id: string) =>
  `<figure class="media"><iframe src="https://www.youtube.com/embed/${id}" width="560" height="315"
    frameborder="0" allow="encrypted-media; picture-in-picture" allowfullscreen></iframe></figure>`;

/** A field for a grade from 1 to 5, whose value is a number. */
const grade = (key: string, label: string, names: string[]) =>
  field('select', {
    widget: 'choicesjs',
    dataType: 'number',
    data: { values: names.map((name, at) => ({ label: `${at + 1} ${name}`, value: `${at + 1}` })) },
    ...required,
  })(key, label);

/**
 * The tests count on this list: lea.martin gets three clock forms in this order and two at the
 * start of the app, and three general forms have no user. In the safety form, likelihood 3 and
 * severity 5 give risk 15, which is above 10 and asks for measures; 2 and 5 give 10, which
 * doesn't.
 */
export const seedForms: SeedForm[] = [
  {
    title: 'Job site safety',
    entity: 'event',
    used_as: 'safety',
    mandatory: true,
    components: [
      someOf('hazards', 'Hazards on this site', [
        'Power lines',
        'Traffic',
        'Dead wood',
        'Slope',
        'Wasps',
      ]),
      columns(
        'grades',
        grade('likelihood', 'Likelihood', ['Rare', 'Unlikely', 'Possible', 'Likely', 'Certain']),
        grade('severity', 'Severity', ['Scratch', 'First aid', 'Doctor', 'Hospital', 'Fatal']),
      ),
      count('risk', 'Risk', {
        disabled: true,
        calculateValue: 'value = (data.likelihood || 0) * (data.severity || 0);',
      }),
      note('measures', 'What makes the work safe enough?', {
        ...required,
        customConditional: 'show = data.risk > 10;',
      }),
      day('briefing', 'Day of the briefing'),
      sign('signature', 'Signature of the crew leader', required),
    ],
  },
  {
    title: 'Leaving the site',
    entity: 'event',
    used_as: 'finish',
    mandatory: false,
    components: [
      tick('tools', 'All tools and ropes are back in the truck', required),
      yesNo('damage', 'Was anything damaged?', required),
      note('damage_text', 'What was damaged?', { ...required, ...when('damage', 'yes') }),
      oneOf('debris', 'Wood and chips', ['Taken away', 'Left for the client', 'Partly left']),
      sign('signature', 'Signature of the crew leader'),
    ],
  },
  {
    title: 'Fit for work',
    entity: 'clock',
    used_as: 'in',
    mandatory: false,
    user: 'lea.martin',
    components: [
      yesNo('rested', 'Do you feel rested and well?', required),
      note('complaint', 'What is wrong?', when('rested', 'no')),
      someOf('gear', 'Gear that I wear today', ['Helmet', 'Gloves', 'Chaps', 'Boots']),
    ],
  },
  {
    title: 'Truck check',
    entity: 'clock',
    used_as: 'in',
    mandatory: true,
    user: 'lea.martin',
    components: [
      columns(
        'truck_row',
        oneOf('truck', 'Truck', ['Bucket truck', 'Chip truck', 'Pickup'], required),
        count('mileage', 'Mileage'),
      ),
      yesNo('brakes', 'Brakes, lights and mirrors are in order', required),
      note('defect', 'Defect', { ...required, ...when('brakes', 'no') }),
      day('service', 'Next service'),
    ],
  },
  {
    title: 'End of the day',
    entity: 'clock',
    used_as: 'out',
    mandatory: false,
    user: 'lea.martin',
    components: [
      yesNo('injury', 'Was anybody hurt today?', required),
      note('injury_text', 'Who, and how?', { ...required, ...when('injury', 'yes') }),
      count('fuel', 'Litres of fuel used'),
      tick('locked', 'The truck is locked'),
    ],
  },
  {
    title: 'Emergency contact',
    entity: 'app',
    used_as: 'start',
    mandatory: false,
    user: 'lea.martin',
    components: [
      line('name', 'Whom shall we call?', required),
      field('phoneNumber', { inputMask: '(999) 999-9999' })('phone', 'Phone', required),
      oneOf('relation', 'Relation', ['Family', 'Friend', 'Neighbour']),
    ],
  },
  {
    title: 'Heat and cold',
    entity: 'app',
    used_as: 'start',
    mandatory: false,
    user: 'lea.martin',
    components: [
      text('rules', '<p>Above 30 °C we rest ten minutes in the shade each hour.</p>'),
      tick('read', 'I have read this', required),
      line('question', 'Questions'),
      sign('signature', 'Signature'),
    ],
  },
  {
    title: 'After the visit',
    entity: 'estimate',
    used_as: 'created',
    mandatory: false,
    user: 'sana.okafor',
    components: [
      oneOf('mood', 'How did the client take the price?', ['Gladly', 'With questions', 'Badly']),
      day('call', 'Call again on'),
      note('remark', 'Remark'),
    ],
  },
  {
    title: 'Equipment handover',
    entity: 'general',
    used_as: null,
    mandatory: false,
    components: [
      line('equipment', 'Equipment', required),
      columns('hands', line('from', 'From'), line('to', 'To', required)),
      day('date', 'Date'),
      oneOf('condition', 'Condition', ['Like new', 'Used', 'Needs repair'], required),
      note('repair', 'What needs repair?', when('condition', 'needs_repair')),
      sign('signature', 'Received by', required),
    ],
  },
  {
    title: 'Tree removal permit',
    entity: 'general',
    used_as: null,
    mandatory: false,
    display: 'pdf',
    components: [
      line('address', 'Address of the tree', required),
      line('species', 'Species'),
      count('diameter', 'Diameter of the trunk in cm', { validate: { required: true, min: 1 } }),
      note('reason', 'Reason for the removal', required),
      sign('signature', 'Signature of the owner'),
    ],
  },
  {
    title: 'Chipper training',
    entity: 'general',
    used_as: null,
    mandatory: false,
    components: [
      text('videos', `<p>Watch both videos.</p>${video('M7lc1UVf-VE')}${video('jNQXAc9IVRw')}`),
      tick('watched', 'I have watched both', required),
      yesNo('alone', 'May anybody feed the chipper alone?', required),
      sign('signature', 'Signature', required),
    ],
  },
];
