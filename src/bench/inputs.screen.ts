/*
 * Shows the input, radio, textarea and button controls in many of their variants, with fixed
 * values for most of them. Changes of the inputs are written to the report list under a name per
 * field. The access choice and the note are kept in signals instead: the note makes a full circle
 * from the signal to the textarea and back, and is also rendered through the font pipe below the
 * buttons.
 */
import { Component, signal } from '@angular/core';
import { WButtonComponent } from '../app/formengine/controls/button/button.component';
import { WInputComponent } from '../app/formengine/controls/input/input.component';
import { RadioInputComponent } from '../app/formengine/controls/radio/radio-input.component';
import { EditFontPipe } from '../app/formengine/controls/textarea/edit-font.pipe';
import { WTextareaComponent } from '../app/formengine/controls/textarea/textarea.component';
import { FaultComponent } from '../app/formengine/fault.component';
import { ReportsComponent } from './reports.component';

/**
 * The e-mail field shows the error look by hand: its class and its fault text are fixed in the
 * template and don't depend on what is typed. In the `kind` group 'invoice' is listed both among
 * the items and among the disabled ones, so the two spellings have to match. The search field
 * reports twice over, as `search` for a change and as `enter` for a submit.
 */
@Component({
  selector: 'bench-inputs',
  imports: [
    EditFontPipe,
    FaultComponent,
    RadioInputComponent,
    ReportsComponent,
    WButtonComponent,
    WInputComponent,
    WTextareaComponent,
  ],
  template: `<div class="scroll-box">
    <div class="pad form">
      <winput
        name="search"
        placeholder="Search..."
        icon="search"
        wClass="_search"
        set="oak"
        [clearable]="true"
        (wChangeInput)="reports.add('search', $event)"
        (wSubmit)="reports.add('enter', $event)"
      />
      <div class="form-row">
        <winput
          label="Phone"
          name="phone"
          type="tel"
          set="7055550100"
          [inputMask]="phoneMask"
          [requiredIcon]="true"
          [clearable]="true"
          (wChangeInput)="reports.add('phone', $event)"
        />
        <winput
          label="Trees"
          name="trees"
          type="number"
          [max]="100"
          (wChangeInput)="reports.add('trees', $event)"
        />
        <winput
          label="Start"
          name="start"
          type="time"
          set="08:30"
          (wChangeInput)="reports.add('start', $event)"
        />
        <winput label="Crew" name="crew" set="Climbers" [disabled]="true" />
      </div>
      <winput label="Email" name="email" type="email" set="p.ostrander@mail" wClass="_error">
        <app-fault text="Please enter a valid email address" />
      </winput>
      <winput
        label="Send SMS"
        name="sms"
        type="checkbox"
        (wChangeInput)="reports.add('sms', $event)"
      />
      <winput
        label="Copy to"
        name="kind"
        type="radio"
        set="estimate"
        [isCapitalize]="true"
        [items]="['estimate', 'workorder', 'invoice']"
        [disabledItems]="['invoice']"
        (wChangeInput)="reports.add('kind', $event)"
      />
      <radio-input
        label="Access"
        [required]="true"
        [items]="['From the street', 'Through the garden', 'By crane only']"
        [(selected)]="access"
      />
      <wtextarea
        label="Description"
        [showFontBar]="true"
        [rows]="2"
        [maxRows]="6"
        [set]="note()"
        (wChangeTextarea)="note.set($event)"
      />
      <p id="shown" [innerHTML]="note() | editFont"></p>
      <p class="tags">
        <wbutton label="Save">Save</wbutton>
        <wbutton label="Cancel" type="light">Cancel</wbutton>
        <wbutton label="Send" [disabled]="true">Send</wbutton>
        <wbutton label="Delete" type="danger" onlyiconText="trash" [onlyicon]="true" />
        <wbutton label="More" [linkview]="true">More</wbutton>
      </p>
      <bench-reports #reports />
    </div>
  </div>`,
})
export default class InputsScreen {
  /**
   * Each 9 is a place for a digit, so the ten digits of the preset 7055550100 fit the mask as
   * (705) 555-0100. It is a field rather than a literal in the template, and the control gets the
   * same object on each check.
   */
  protected readonly phoneMask = { mask: '(999) 999-9999', jitMasking: true };
  /**
   * Bound both ways, so the control writes the choice into this signal itself and no report is
   * made of it. The starting value has to be spelled exactly like one of the items to match it.
   */
  protected readonly access = signal('From the street');
  /**
   * The sample puts a word between asterisks and an address with underscores into one string, so
   * the pipe meets markers as well as similar characters inside a link. Each edit replaces the
   * whole text, and the paragraph `shown` follows.
   */
  protected readonly note = signal('Reduce *both* willows, see https://example.com/plan_2_b');
}
