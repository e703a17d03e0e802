/*
 * Shows a form made of the fields for choosing people, contacts, a brand and a tax, with fixed
 * sample data and the app's own list of fieldworkers. Submitting reports the values and then
 * clears the form, in that order.
 */
import { Component, inject } from '@angular/core';
import { FormComponent } from '../app/formengine/form.component';
import type { FormComponentSpec } from '../app/formengine/form.model';
import { WFormService } from '../app/formengine/form.service';
import { UserService } from '../app/signin/user.service';
import { reactiveSetting } from '../app/formengine/reactive';
import { ReportsComponent } from './reports.component';

/**
 * The name serves as key too. `field('Tax', { Label: 'Tax' })` gives a component that is not
 * required, with the one setting `{ name: 'Label', value: 'Tax' }`.
 */
const field = (name: string, settings: object = {}, required = false): FormComponentSpec => ({
  name,
  key: name,
  required,
  fields: Object.entries(settings).map(([name, value]) => ({ name, value })),
});

/**
 * The second contact has no email and a phone number of only three digits, so an incomplete record
 * is shown as well.
 */
const contacts = [
  {
    _id: 1,
    name: 'Margaret Ellis',
    title: 'Owner',
    phone: '4165550142',
    email: 'margaret@example.com',
    isPrimary: true,
  },
  { _id: 2, name: 'Tom Ellis', title: 'Caretaker', phone: '555' },
];

@Component({
  selector: 'bench-people',
  imports: [FormComponent, ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad">
      <wnform
        [config]="form"
        [submition]="submition"
        (wSubmit)="reports.add('submit', $event); form.clearSubmition()"
      />
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class PeopleScreen {
  /**
   * Must stand above `form`, whose reactive setting calls it. That setting takes the ids of the
   * first two, or fewer if there are fewer.
   */
  private readonly users = inject(UserService).fieldworkers;

  /**
   * Filled in from the start under 'Tax', the key of that field. The value is text, not a number.
   */
  protected readonly submition = { Tax: { name: 'Old tax', value: '8.250' } };
  protected readonly form = inject(WFormService).getForm('people', {
    components: [
      field(
        'Select',
        { Label: 'Priority', items: ['Regular', 'Emergency'], Fault: 'Choose one' },
        true,
      ),
      field('SelectContact', { items: contacts, selected: 1 }),
      field('SelectEstimator'),
      field('SelectEmployee', { returnType: 'id' }),
      field('Assigned'),
      field('SelectBrand'),
      field('Tax', { Label: 'Tax' }),
      field('Phone'),
      {
        name: 'Users',
        fields: [
          reactiveSetting('UsersIds', () =>
            this.users()
              .slice(0, 2)
              .map(({ id }) => id),
          ),
          { name: 'PwWorkClassificationsByUserId', value: {} },
        ],
      },
      { name: 'Button', fields: [{ name: 'Label', value: 'Save' }] },
    ],
  });
}
