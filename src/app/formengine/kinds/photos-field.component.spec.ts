/*
 * Runs whole forms with `Photos` fields against a simulated server and checks what ends up in the
 * submission, in the picker and in the form's `submitDisabled`. A test draws a form with `show`,
 * chooses files with `pick`, takes the waiting requests with `uploads` and answers them itself, so
 * it decides when an upload ends. The server and the list of messages are shared, and `show` sets
 * both anew, so it has to come first.
 */
import { HttpTestingController } from '@angular/common/http/testing';
import { TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import 'fake-indexeddb/auto';
import { AlertService } from '../../core/alert/alert.service';
import { NetworkService } from '../../core/network.service';
import type { MediaFile } from '../../core/media-file';
import { PhotosComponent } from '../../media/photos/photos.component';
import { getUploadRequest } from '../../offline/queue/sync-endpoints';
import { ConfigService } from '../../company/config.service';
import { COMPANY, signedIn, startApp } from '../../signin/session.testing';
import { FormComponent } from '../form.component';
import type { FormConfig } from '../form.model';
import { WFormService } from '../wform.service';

describe('a Photos field', () => {
  let server: HttpTestingController;
  let told: string[];

  // Draws a form with one field for each object in `settings`, under the keys `files0`, `files1`
  // and so on. A setting given there replaces the default `uploadRequest`.
  async function show(settings: object[], more: Partial<FormConfig> = {}) {
    server = startApp({ ...signedIn(), base_url: 'https://oak.example/' });
    told = [];
    for (const kind of ['error', 'warning'] as const) {
      vi.spyOn(TestBed.inject(AlertService), kind).mockImplementation((alert) => {
        told.push(typeof alert === 'string' ? alert : alert.text!);
      });
    }
    const uploadRequest = { ...getUploadRequest('lead'), requestUrl: '/leads/preupload' };
    const components = settings.map((own, i) => ({
      name: 'Photos',
      key: `files${i}`,
      fields: Object.entries({ uploadRequest, ...own }).map(([name, value]) => ({ name, value })),
    }));
    // what one test picks isn't for the next
    const config = { record: null, components, ...more };
    const form = TestBed.inject(WFormService).getForm('lead', config);
    const values: Record<string, MediaFile[]> = {};
    const fixture = TestBed.createComponent(FormComponent);
    fixture.componentRef.setInput('config', form);
    fixture.componentRef.setInput('submition', values);
    // The submission starts without the key, so the empty list shows that the field has been
    // loaded and drawn. Loading is a dynamic import, hence the long wait.
    await vi.waitFor(() => expect(values['files0']).toEqual([]), 10_000);
    const picker = fixture.debugElement.query(By.directive(PhotosComponent)).componentInstance;
    const names = () => values['files0'].map(({ name }) => name);
    return { form, values, names, picker: picker as PhotosComponent };
  }

  // `field` counts the file inputs on the page. The content of a file is its own name, so "a.pdf"
  // has 5 bytes.
  function pick(field: number, ...names: string[]): void {
    const chooser = document.querySelectorAll('input[type=file]')[field];
    const files = names.map(
      (name) => new File([name], name, { type: `application/${name.split('.')[1]}` }),
    );
    // The browser accepts only a real FileList for `files`, so the property is defined anew on the
    // element. It must be configurable, or a second pick in the same field would throw.
    Object.defineProperty(chooser, 'files', { value: files, configurable: true });
    chooser.dispatchEvent(new Event('change'));
  }

  // Waits until exactly `count` uploads have been sent. `match` takes the requests out of the
  // queue, so they are collected across the attempts; a list made inside the callback would lose
  // those of an earlier attempt.
  async function uploads(count: number) {
    const all: ReturnType<typeof server.match> = [];
    await vi.waitFor(() => {
      all.push(...server.match(`${COMPANY}/leads/preupload`));
      expect(all.length).toBe(count);
    });
    TestBed.tick(); // the form has noticed what it waits for
    return all;
  }

  // The reply calls the file "plan.pdf" whatever was picked, so names such as "a.pdf" in the
  // submission can only come from the user's file.
  const stored = (id: number) => ({
    status: true,
    data: [{ id, filepath: `uploads/lead/0/${id}/plan.pdf`, filename: 'plan.pdf' }],
  });
  const tiles = () => document.querySelectorAll('photo-tile').length;

  afterEach(() => vi.restoreAllMocks());

  it("keeps the form waiting until all its fields are done, and gives back the screen's own rule", async () => {
    const own = () => false;
    const { form, names } = await show([{}, {}], { submitDisabled: own });
    pick(0, 'a.pdf', 'b.pdf');
    // Two files were picked, but just one request is out: uploads go one after another, across
    // both fields. The answer to a lets b go, and the answer to b lets c go.
    const [a] = await uploads(1);
    pick(1, 'c.pdf');
    a.flush(stored(1));
    (await uploads(1))[0].flush(stored(2));
    const [c] = await uploads(1);
    await vi.waitFor(() => expect(names()).toEqual(['a.pdf', 'b.pdf']));
    TestBed.tick();
    // The first field is done, yet c in the second still holds up the whole form.
    expect(form.submitDisabled).toBe(true);

    // A hidden field no longer counts, although its upload is still open, so the form returns to
    // the very function it was given.
    form.components[1].hidden = true;
    await vi.waitFor(() => expect(form.submitDisabled).toBe(own));
    c.flush(stored(3));
  });

  // Four forms of refusal: an error for the file, a failed status, an HTTP error and a reply
  // without data. Each must lead to one message and leave the earlier file in place.
  it.each([
    ['the file', { status: true, data: [{ error: 'Too large' }] }, 200],
    ['the request', { status: false, message: 'No room' }, 200],
    ['with an error', { message: 'Broken' }, 400],
    ['without a word', { status: true, data: [] }, 200],
  ])('keeps its single file when the server refuses the next (%s)', async (_, reply, status) => {
    const { form, names, picker } = await show([{ multiple: false }]);
    pick(0, 'a.pdf');
    (await uploads(1))[0].flush(stored(1));
    await vi.waitFor(() => expect(names()).toEqual(['a.pdf']));

    pick(0, 'b.pdf');
    (await uploads(1))[0].flush(reply, { status, statusText: 'So' });
    await vi.waitFor(() => expect([told.length, form.submitDisabled]).toEqual([1, false]));
    expect(picker.files().map(({ name }) => name)).toEqual(['a.pdf']);

    // The field still works after the refusal: an accepted file replaces the old one instead of
    // joining it.
    pick(0, 'c.pdf');
    (await uploads(1))[0].flush(stored(3));
    await vi.waitFor(() => expect(names()).toEqual(['c.pdf']));
    expect(picker.files().length).toBe(1);
  });

  it('throws away a file that is still being uploaded when the user starts over', async () => {
    // This form needs a record, because `startOver` is called on its `kept`.
    const { form, names, picker } = await show([{}], { record: 'new' });
    pick(0, 'a.pdf');
    const [a] = await uploads(1);
    form.kept!.startOver();
    await vi.waitFor(() => expect([tiles(), form.submitDisabled]).toEqual([0, false]));
    // The upload goes on after the form is emptied; flushing a cancelled request would throw. Its
    // late answer must not bring a.pdf back beside b.pdf.
    a.flush(stored(1));
    pick(0, 'b.pdf');
    (await uploads(1))[0].flush(stored(2));
    await vi.waitFor(() => expect(names()).toEqual(['b.pdf']));
    expect(picker.files().length).toBe(1);
  });

  it("doesn't wait for a file that is held for a record which the server refuses", async () => {
    const uploadRequest = { ...getUploadRequest('lead'), requestPayload: { lead_id: Date.now() } };
    const { form, names } = await show([{ uploadRequest }]);
    pick(0, 'a.pdf');
    await vi.waitFor(() => expect(form.submitDisabled).toBe(true));
    // This file goes to another address than the others, so `uploads` wouldn't find it.
    // `expectOne` throws until the request is there, and `waitFor` tries again.
    const upload = await vi.waitFor(() => server.expectOne(`${COMPANY}/leads/upload`), 3000);
    upload.flush({ status: false, message: 'No such lead' });
    await vi.waitFor(() => expect([names(), form.submitDisabled]).toEqual([['a.pdf'], false]));
  });

  it('says which files it leaves out, and takes the others', async () => {
    await show([{}]);
    // With a limit of 6, a.pdf fits with its 5 bytes and large.pdf with 9 doesn't. b.zip would fit
    // too, but is left out for its type.
    TestBed.inject(ConfigService).maxFileSize.set(6);
    pick(0, 'a.pdf', 'large.pdf', 'b.zip');
    const [{ request }] = await uploads(1);
    expect(request.body.get('files[0]').name).toBe('a.pdf');
    expect(told).toEqual([expect.stringContaining('MB'), expect.stringContaining('b.zip')]);
  });

  it('removes the right one of two namesakes without network, and empties with its form', async () => {
    const { values, names, picker } = await show([{}]);
    pick(0, 'a.pdf', 'b.pdf');
    // The second request is sent only after the first is answered, so they are taken one by one.
    for (const id of [1, 2]) (await uploads(1))[0].flush(stored(id));
    await vi.waitFor(() => expect(names().length).toBe(2));
    const network = TestBed.inject(NetworkService);
    network.handleStatusChange({ connected: false });
    await vi.waitFor(() => expect(network.isOnline()).toBe(false), 3000);

    // The server gave both files the same name, so the uuid has to tell them apart.
    picker.removePhoto(values['files0'][1].uuid);
    expect(names()).toEqual(['a.pdf']);
    // Emptying the list from outside, as a form does, must also clear the tiles on the screen.
    values['files0'] = [];
    await vi.waitFor(() => expect(tiles()).toBe(0));
  });
});
