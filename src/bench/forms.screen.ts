/*
 * Tries both form components: one on a form obtained from the form service, the other on a plain
 * configuration that is also opened in a dialog. Submitted values go to the report list under
 * different names. The referral configuration is built by a function because it changes itself
 * while in use, whereas the task form is got once and its conditions read the values object held
 * by the screen.
 */
import { Component, inject } from '@angular/core';
import { ModalService } from '../app/core/modal/modal.service';
import { FormComponent } from '../app/formengine/form.component';
import type { Submission } from '../app/formengine/form.model';
import { WFormService } from '../app/formengine/form.service';
import { FormComponentSlotDirective } from '../app/formengine/wform/slot.directive';
import { WFormComponent } from '../app/formengine/wform/wform.component';
import type { WFormConfig, WFormElementSpec } from '../app/formengine/wform/wform.model';
import { ReportsComponent } from './reports.component';

/**
 * Turns a settings object into the list of name and value pairs used in the task form: `{ Label:
 * 'Note', MaxLength: 255 }` becomes two entries, `Label` with 'Note' and `MaxLength` with 255, in
 * that order.
 */
const fields = (settings: object) =>
  Object.entries(settings).map(([name, value]) => ({ name, value }));

/**
 * Each call returns a new configuration with its own comment element. The page and the dialog must
 * not share one, or choosing a source in the first would show or hide the comment in the second.
 */
function referral(): WFormConfig {
  // Kept in a variable because the source's change handler below needs the very object that is
  // placed in `components`. It starts hidden, which agrees with the preset source 'Website'.
  const comment: WFormElementSpec = {
    module: 'wtextarea',
    input: 'comment',
    label: 'Reference comment',
    rows: 2,
    required: true,
    requiredIcon: true,
    hidden: true,
  };
  return {
    title: 'Referred by',
    components: [
      {
        module: 'winput',
        input: 'name',
        label: 'Contact name',
        required: true,
        requiredIcon: true,
        clearable: true,
      },
      {
        boxclass: 'form-row',
        components: [
          {
            module: 'wselect',
            input: 'source',
            label: 'Source',
            set: 'Website',
            items: ['Website', 'Truck sign', 'Other'],
            // Writes to the element in place: 'Other' sets `hidden` to false, while 'Website' and
            // 'Truck sign' set it to true.
            onChange: (source) => (comment.hidden = source !== 'Other'),
          },
          { module: 'winput', type: 'number', input: 'trees', label: 'Trees', max: 500 },
        ],
      },
      comment,
      { custom: 'usual' },
      {
        module: 'winput',
        type: 'checkbox',
        input: 'isPrimary',
        label: 'Use as primary',
        set: false,
      },
      { module: 'wbutton', label: 'Apply', buttonType: 'submit' },
    ],
  };
}

/**
 * The template named `usual` belongs to the `{ custom: 'usual' }` entry of the referral
 * configuration. Its button passes the keys `name` and `trees`, which are the `input` names of two
 * elements there, so these names have to be changed together. The task form is cleared after its
 * values have been reported, in that order.
 */
@Component({
  selector: 'bench-forms',
  imports: [FormComponent, FormComponentSlotDirective, ReportsComponent, WFormComponent],
  template: `<div class="scroll-box">
    <div class="pad form">
      <wnform
        [config]="task"
        [submition]="values"
        (wSubmit)="reports.add('task', $event); task.clearSubmition()"
      />
      <wform
        [config]="referral"
        (wChange)="reports.add('change', $event)"
        (wSubmit)="reports.add('submit', $event)"
      >
        <ng-template formcomponent="usual" let-slot>
          <p>
            <button
              type="button"
              class="link-btn"
              (click)="slot.change({ name: 'Marianne', trees: 3 })"
            >
              As last time
            </button>
          </p>
        </ng-template>
      </wform>
      <button type="button" class="btn _light" (click)="open(reports)">In a dialog</button>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class FormsScreen {
  private readonly modal = inject(ModalService);

  /**
   * One configuration for as long as the screen lives, so the comment's hidden state isn't reset
   * when the template is rendered again.
   */
  protected readonly referral = referral();
  /**
   * Passed to the task form as its starting submission and read by the `hidden` conditions below.
   * They look at this object, so a value counts for them only when it is written into it, not into
   * a copy.
   */
  protected readonly values: Submission = { priority: 'Regular' };
  /**
   * The service is injected in a field initialiser, which is an injection context; the same call
   * inside a click handler would throw.
   */
  protected readonly task = inject(WFormService).getForm('task', {
    title: 'New task',
    store: true,
    components: [
      {
        name: 'Text',
        key: 'client',
        required: true,
        fields: fields({ Label: 'Client', capitalize: true, Fault: 'Please enter a name' }),
      },
      { name: 'ClientLink' },
      {
        class: 'form-row',
        components: [
          {
            name: 'Time',
            key: 'start',
            set: '09:00',
            required: true,
            fields: fields({ Label: 'Start' }),
          },
          {
            name: 'Time',
            key: 'end',
            required: true,
            fields: fields({ Label: 'End', Fault: 'Please enter a time' }),
          },
        ],
      },
      {
        name: 'BusyTimes',
        fields: fields({
          online: false,
          innerClass: true,
          tasks: [
            { start: '08:30:00', end: '09:30:00' },
            { start: '13:00:00', end: '14:00:00' },
          ],
        }),
      },
      {
        name: 'Radio',
        key: 'priority',
        fields: fields({ Label: 'Priority', items: ['Regular', 'Priority', 'Emergency'] }),
      },
      { name: 'TextArea', key: 'note', fields: fields({ Label: 'Note', MaxLength: 255 }) },
      { name: 'Checkbox', key: 'call', fields: fields({ Label: 'Call the client first' }) },
      {
        name: 'wText',
        key: 'script',
        // A function, so it is worked out when called: with `call` unset or false the text is
        // hidden, with `call` true it is shown.
        hidden: () => !this.values['call'],
        fields: fields({ Label: 'What to say' }),
      },
      {
        name: 'TextBlock',
        class: 'cl-red',
        // At the start the priority is 'Regular', so this block is hidden; only 'Emergency' shows
        // it.
        hidden: () => this.values['priority'] !== 'Emergency',
        fields: fields({ innerText: 'md.clientHasNoPayableProjects' }),
      },
      { name: 'Button', fields: fields({ Label: 'Save' }) },
    ],
  });

  /**
   * The report list is handed in from the template, where it is a reference variable, so the class
   * needs no view query for it.
   */
  protected open(reports: ReportsComponent): void {
    const submit = (values: unknown) => reports.add('dialog', values);
    this.modal.open({ component: 'wform', config: referral(), submit });
  }
}
