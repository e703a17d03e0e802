import { Component, signal } from '@angular/core';
import { IconComponent } from '../app/core/ui/icon.component';
import { HtmlEditorComponent } from '../app/formengine/rich-text/html-editor.component';
import { RichTextComponent } from '../app/formengine/rich-text/rich-text.component';
import { ReportsComponent } from './reports.component';

@Component({
  selector: 'bench-rich-text',
  imports: [HtmlEditorComponent, IconComponent, ReportsComponent, RichTextComponent],
  template: `<div class="scroll-box">
      <div class="pad form">
        <app-rich-text
          kind="note"
          id="note"
          placeholder="Type your note"
          [(value)]="note"
          (valueChange)="reports.add('note', $event)"
        />
        <app-html-editor
          id="mail"
          label="Mail"
          [(value)]="mail"
          (valueChange)="reports.add('mail', $event)"
        />
        <bench-reports #reports />
      </div>
    </div>
    <footer class="composer">
      <app-rich-text
        kind="chat"
        id="chat"
        placeholder="Start a conversation..."
        [disabled]="isSending()"
        [(value)]="message"
        (valueChange)="reports.add('chat', $event)"
        #chat
      >
        <button
          type="button"
          class="ibtn end"
          aria-label="Lock"
          (click)="isSending.set(!isSending())"
        >
          <app-icon name="lock" />
        </button>
      </app-rich-text>
      <button
        type="button"
        class="ibtn _primary"
        aria-label="Send"
        (click)="message.set(''); chat.focus()"
      >
        <app-icon name="send" [turn]="true" />
      </button>
    </footer>`,
})
export default class RichTextScreen {
  protected readonly note = signal('The <b>old</b> oak<script>alert(1)</script>');
  protected readonly mail = signal(
    `<html><head><style>h1 { color: #0f7d3e }</style></head><body bgcolor=white><h1>Your estimate</h1>
<p>Dear <b>Ms. Ellis</b>,<br>the <a href='https://example.com/e?a=1&b=2'>estimate</a> is ready.
<script>parent.alert('script')</script><img src="x:" onerror="parent.alert('handler')">
<table width=100%><tr><td>Oak<td>$ 1,250.00</table></body></html>`,
  );
  protected readonly message = signal('');
  protected readonly isSending = signal(false);
}
