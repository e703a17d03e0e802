import { Component, inject } from '@angular/core';
import { FormComponent } from '../app/formengine/form.component';
import type { Submission } from '../app/formengine/form.model';
import { WFormService } from '../app/formengine/form.service';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-signature',
  imports: [FormComponent, ReportsComponent],
  template: `<div class="scroll-box">
    <div class="pad form">
      <wnform
        [config]="report"
        [submition]="values"
        (wSubmit)="reports.add('submit'); report.clearSubmition()"
      />
      @if (values['sign']; as picture) {
        <img id="picture" alt="As it is sent" width="240" [src]="picture" />
      }
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class SignatureScreen {
  protected readonly values: Submission = {};
  protected readonly report = inject(WFormService).getForm('report', {
    store: true,
    components: [
      { name: 'TextArea', key: 'note', fields: [{ name: 'Label', value: 'What happened' }] },
      {
        name: 'Signature',
        key: 'sign',
        required: true,
        fields: [
          { name: 'Label', value: 'Signature' },
          { name: 'Fault', value: 'Please sign' },
        ],
      },
      { name: 'Button', fields: [{ name: 'Label', value: 'Save' }] },
    ],
  });
}
