const TEMPLATES = {
  email: [
    'tree_services_schedule',
    'stump_grinding_schedule',
    'tree_work_reschedule',
    'firewood_delivery_for',
  ],
  sms: [
    'tree_services_schedule_sms',
    'stump_grinding_schedule_sms',
    'tree_work_reschedule_sms',
    'crews_on_the_way_sms',
    'firewood_delivery_sms',
  ],
};

/**
 * Inputs of the dialog "email" for a message to a client about a crew's visit, besides `mail`. The server sets the work
 * order to pending once the e-mail is sent.
 */
export const visitMail = (estimate: number | undefined, wo_id: number | undefined) => ({
  templates: TEMPLATES,
  addToBodyEmail: { callback: 'set_wo_pending', estimate, callback_args: { wo_id } },
});
