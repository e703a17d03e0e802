/*
 * Mounts the signature component with an earlier picture as its value, against a faked canvas, and
 * follows that picture from input to drawing to undo.
 */
import { inputBinding, outputBinding } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideTranslateService } from '@ngx-translate/core';
import { SignatureComponent } from './signature.component';

it('a signature that was made earlier is drawn on the sheet, and can be undone', async () => {
  // jsdom has neither
  Object.assign(document, { fonts: { load: async () => [] } });
  // Enough for a picture mark alone; painting a stroke or a typed name calls more of the context.
  const sheet = { fillRect: vi.fn(), drawImage: vi.fn() };
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(sheet as never);
  // paint skips a picture whose natural width is 0.
  vi.spyOn(Image.prototype, 'naturalWidth', 'get').mockReturnValue(960);
  TestBed.configureTestingModule({ providers: [provideTranslateService()] });
  const reports: string[] = [];
  const value = 'data:image/png;base64,AA==';
  const { nativeElement } = TestBed.createComponent(SignatureComponent, {
    bindings: [
      inputBinding('value', () => value),
      outputBinding<string>('wChange', (picture) => reports.push(picture)),
    ],
  });
  TestBed.tick();
  expect(sheet.drawImage.mock.lastCall![0].src).toBe(value);
  expect(nativeElement.querySelector('#signatureIsShowSignature').textContent).toContain('b.edit');
  // show() records the incoming value as already reported, so loading it isn't echoed to the
  // parent.
  expect(reports).toEqual([]);
  nativeElement.querySelector('#signatureUndo').click();
  // With no marks left, change() emits an empty string without calling toDataURL.
  expect(reports).toEqual(['']);
  vi.restoreAllMocks();
});
