/**
 * What the company writes to its clients, by the template's label, or its title where it has none.
 * A part that holds a value which the record doesn't have is left out.
 */

const regards = 'Kind regards<br />[SENDER]<br />Fernhollow Tree Care, [OFFICE]';

/** Paragraphs of each e-mail template, as HTML. */
export const emailTexts: Record<string, string[]> = {
  tree_services_schedule: [
    'Dear [NAME],',
    'we have planned the work on your trees at [ADDRESS].',
    'The crew arrives on <b>[DATE]</b> at about [TIME].',
    'Please keep the drive free, and pets inside while the saws are running.',
    regards,
  ],
  stump_grinding_schedule: [
    'Dear [NAME],',
    'the stump grinder comes to [ADDRESS].',
    'We expect to be there on <b>[DATE]</b> at about [TIME].',
    'Please tell us about pipes and cables that run near the stump.',
    regards,
  ],
  tree_work_reschedule: [
    'Dear [NAME],',
    'the weather or another emergency keeps us from coming to [ADDRESS] as planned. We are sorry.',
    'The new date is <b>[DATE]</b>, at about [TIME].',
    regards,
  ],
  firewood_delivery_for: [
    'Dear [NAME],',
    'your firewood is split and loaded. We bring it to [ADDRESS].',
    'Expect us on <b>[DATE]</b> at about [TIME].',
    regards,
  ],
  invoice_for_tree_services: [
    'Dear [NAME],',
    'thank you for having us. Here is invoice [NUMBER] for the work at [ADDRESS].',
    'Of [TOTAL], <b>[OPEN]</b> is due by [DUE].',
    '<a href="[LINK]">See the invoice and pay online</a>',
    regards,
  ],
  invoice_paid_thanks: [
    'Dear [NAME],',
    'we have received your payment for invoice [NUMBER]. Thank you!',
    'If you were happy with our work, please tell your neighbours.',
    regards,
  ],
  new_estimate_for: [
    'Dear [NAME],',
    'thank you for showing us your trees at [ADDRESS]. Here is estimate [NUMBER] over <b>[TOTAL]</b>.',
    '<a href="[LINK]">See the estimate and confirm it online</a>',
    regards,
  ],
  confirmed_estimate: [
    'Dear [NAME],',
    'thank you for accepting estimate [NUMBER] over <b>[TOTAL]</b>.',
    'We will write to you as soon as we have a date for the work at [ADDRESS].',
    regards,
  ],
  client_schedule_appointment: [
    'Dear [NAME],',
    '[ESTIMATOR] comes to see you at [ADDRESS] on <b>[DATE]</b> at [TIME].',
    'If that does not suit you, please call us at [OFFICE].',
    regards,
  ],
  estimator_schedule_appointment: [
    'Hello [ESTIMATOR],',
    'you have an appointment on <b>[DATE]</b> at [TIME], at [ADDRESS].',
    'Client: [NAME], [PHONE]',
  ],
  'Watering a young tree in its first summer': [
    'Dear [NAME],',
    'a young tree needs about 40 litres of water twice a week until September, more in a heat wave.',
    'Water slowly, at the edge of the planting hole, and keep the mulch away from the trunk.',
    regards,
  ],
  'Permit needed before we can start at [ADDRESS]': [
    'Dear [NAME],',
    'the town asks for a permit before we may work on the trees at [ADDRESS].',
    'We have filled in the form for you. Please sign it and send it back to us.',
    regards,
  ],
  'Our crew is on its way to [ADDRESS]': [
    'Dear [NAME],',
    'our crew has just set out, and will soon be with you at [ADDRESS].',
    'Please keep the drive free, and pets inside while the saws are running.',
    regards,
  ],
};

/** Sentences of each text message template. */
export const smsTexts: Record<string, string[]> = {
  tree_services_schedule_sms: [
    'Fernhollow Tree Care: the work on your trees at [ADDRESS] is planned.',
    'We come on [DATE] at about [TIME].',
  ],
  stump_grinding_schedule_sms: [
    'Fernhollow Tree Care: the stump grinder comes to [ADDRESS].',
    'Expect us on [DATE] at about [TIME].',
  ],
  tree_work_reschedule_sms: [
    'Fernhollow Tree Care: we have to move the work at [ADDRESS]. Sorry!',
    'The new date is [DATE], at about [TIME].',
  ],
  crews_on_the_way_sms: ['Fernhollow Tree Care: our crew is on its way to you.'],
  firewood_delivery_sms: ['Fernhollow Tree Care: your firewood is on its way to you.'],
  new_invoice_sms: [
    'Fernhollow Tree Care: invoice [NUMBER] over [TOTAL] is ready.',
    'We have sent it to [EMAIL].',
    '[LINK]',
  ],
  new_estimate_sms: [
    'Fernhollow Tree Care: estimate [NUMBER] over [TOTAL] is ready.',
    'We have sent it to [EMAIL].',
    '[LINK]',
  ],
  client_schedule_appointment: [
    'Fernhollow Tree Care: [ESTIMATOR] comes to see you on [DATE] at [TIME].',
  ],
  estimator_schedule_appointment: ['[DATE] at [TIME]: [NAME], [ADDRESS].', 'Phone: [PHONE]'],
};
