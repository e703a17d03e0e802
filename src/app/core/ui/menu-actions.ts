/*
 * Keeps what is the same for an action in every menu apart from what depends on the record at
 * hand. The table gives each action its icon and label, and a `MenuItem` refers to it by name and
 * adds the click, the visibility and the state. `satisfies` checks the entries against
 * `MenuAction` but keeps their exact keys, so a `MenuItem` with a name that isn't in the table
 * doesn't compile, "invoiceDates" excepted. Renaming a key therefore means changing each menu that
 * uses it.
 */
import type { DateInput } from '../dates';

export interface MenuAction {
  icon: string;
  /** Icon of an item whose `activeState` is true. */
  activeIcon?: string;
  /**
   * A translation key such as "b.edit", not the text itself, unlike the `title` of a `MenuItem`,
   * which is translated before it gets here.
   */
  label: string;
  /** Label for a company that sends text messages. */
  labelWithSms?: string;
  /** What an item's own `title` does to the label; otherwise it isn't shown. */
  title?: 'replaces' | 'follows';
  /**
   * Marks an action that destroys something; in the table only `delete` has it.
   */
  isDanger?: boolean;
}

/** Icon and label of each action, the same in all menus. */
export const menuActions = {
  optSelected: { icon: 'circle', label: 'e.optionalSelected', activeIcon: 'check-circle' },
  optUnselected: { icon: 'circle', label: 'e.optional', activeIcon: 'check-circle' },
  optMandatory: { icon: 'circle', label: 'b.mandatory', activeIcon: 'check-circle' },
  clientProfile: { icon: 'user', label: 'b.client' },
  leadProfile: { icon: 'phone-incoming', label: 'b.leadProfile' },
  estimateProfile: { icon: 'clipboard', label: 'b.estProfile' },
  workorderProfile: { icon: 'briefcase', label: 'b.woProfile' },
  invoiceProfile: { icon: 'dollar-sign', label: 'b.invProfile', title: 'follows' },
  edit: { icon: 'edit', label: 'b.edit', title: 'replaces' },
  copy: { icon: 'copy', label: 'b.copy' },
  changeAssignee: { icon: 'shuffle', label: 'b.assignee' },
  changeStatus: { icon: 'status', label: 'b.status', title: 'replaces' },
  call: { icon: 'phone-forwarded', label: 'b.call' },
  ride: { icon: 'navigation', label: 'b.navigate' },
  signEstimate: { icon: 'check-square', label: 'b.signEst' },
  sendEstimate: { icon: 'mail', label: 'b.sendEst' },
  sendInvoice: { icon: 'mail', label: 'b.sendInv', title: 'follows' },
  sendEmail: { icon: 'mail', label: 'b.sendEmail', labelWithSms: 'b.sendEmailSms' },
  addPayment: { icon: 'credit-card', label: 'b.addPay' },
  addLead: { icon: 'phone-incoming', label: 'b.addLead' },
  addEstimate: { icon: 'clipboard', label: 'b.addEst' },
  addWorkorder: { icon: 'briefcase', label: 'cl.addWorkorder' },
  addInvoice: { icon: 'dollar-sign', label: 'b.addInv' },
  addTask: { icon: 'check-circle', label: 'b.addTask' },
  treeInventory: { icon: 'map', label: 'b.treeInventory' },
  sendReminder: { icon: 'mail', label: 'b.sendRemind' },
  estimatePDF: { icon: 'pdf', label: 'b.estPDF' },
  workorderPDF: { icon: 'pdf', label: 'b.woPDF', title: 'replaces' },
  invoicePDF: { icon: 'pdf', label: 'b.invPDF', title: 'follows' },
  scheduleWorkorder: { icon: 'trello', label: 'b.scheduleWo' },
  delete: { icon: 'trash', label: 'b.delete', isDanger: true },
  editJobSafety: { icon: 'edit', label: 'b.editPreJob' },
  additionalWork: { icon: 'edit', label: 'b.additionalWork' },
  editJobFinish: { icon: 'edit', label: 'b.editFinish' },
  editJobSummary: { icon: 'edit', label: 'b.editSummary' },
  jobSafety: { icon: 'download', label: 'b.preJobSafe' },
  jobFinish: { icon: 'download', label: 'b.jobFinish' },
  jobReport: { icon: 'download', label: 'b.report' },
  finishWorkorder: { icon: 'status', label: 'b.finishWo' },
  editNotes: { icon: 'edit', label: 'b.notes' },
  noTax: { icon: 'percent', label: 'b.nonTax' },
  withTax: { icon: 'percent', label: 'b.taxable' },
  showInPDF: { icon: 'eye', label: 'b.showInPDF' },
  hideInPDF: { icon: 'eye-off', label: 'b.hideInPDF' },
  createPartialInvoice: { icon: 'dollar-sign', label: 'b.createPartialInvoice' },
  history: { icon: 'clock', label: 'b.history' },
  route: { icon: 'route', label: 'c.routeOptimization' },
  communicationNotes: { icon: 'headphones', label: 'b.communicationNotes' },
  completeTask: { icon: 'check-circle', label: 'b.completeTask' },
  invoicePortal: { icon: 'link', label: 'e.invoicePortalPage' },
  estimatePortal: { icon: 'link', label: 'e.estimatePortalPage' },
} satisfies Record<string, MenuAction>;

/** A row of the action menu. */
export interface MenuItem {
  /** Name of the action. "invoiceDates" only shows `createdDate` and `dueDate`. */
  name: keyof typeof menuActions | 'invoiceDates';
  /**
   * The result may be anything, a promise included. `withOptions` puts the caller's own `click` in
   * place of this one if there is one.
   */
  click: () => unknown;
  /**
   * No value counts as shown. `withOptions` joins this with the caller's option by "or", so a
   * caller can hide an entry but can't bring back a hidden one: true here and false there still
   * gives true.
   */
  hidden?: boolean;
  /** Title of the row, already translated. */
  title?: string;
  /** CSS class of the row; "_border-bottom" draws a line under it. */
  class?: string;
  /**
   * Matters for actions with an `activeIcon`: `optMandatory` has "check-circle" for true and
   * "circle" otherwise.
   */
  activeState?: boolean;
  /**
   * Belongs to "invoiceDates", which has no entry in `menuActions`, so code that looks up icon and
   * label by name has to treat that row separately first.
   */
  createdDate?: DateInput;
  dueDate?: DateInput;
}
