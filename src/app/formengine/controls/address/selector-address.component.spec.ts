/*
 * Drives the address selector through a small host screen and checks what it shows, reports and
 * unfolds. `show` has to run first in a test, as it assigns the server, fixture and screen that
 * the other helpers use. User actions are real DOM events, each followed by `settle`, while
 * `answer` and `details` flush pending requests by hand, so a test decides in which order replies
 * arrive. Results are read from the document and from the list of reports, and every report also
 * flows back into the selector as its input.
 */
import type { HttpTestingController } from '@angular/common/http/testing';
import { Component, input, signal } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { By } from '@angular/platform-browser';
import { MODAL_CONFIG } from '../../../core/modal/modal-config';
import { ModalService } from '../../../core/modal/modal.service';
import { NetworkService } from '../../../core/network.service';
import { Subject } from 'rxjs';
import type { AddressInfo } from '../../../maps/address.model';
import { GpsService } from '../../../maps/gps.service';
import { getFormattedClientAddress } from '../../../company/models/client.model';
import { startApp } from '../../../signin/session.testing';
import { type GivenAddress, readAddress } from './address-rules';
import { SelectorAddressComponent } from './selector-address.component';
import { TypedAddresses } from './typed-addresses.service';

/**
 * Shared by the given address, the saved address and the map's choice, so tests must spread it
 * rather than change it. Its line reads "1 Elm, Ayr, ON, N0B": the country is held but not shown.
 * Latitude 43 tells its own position from the 1 that the faked replies give.
 */
const stored = {
  address: '1 Elm',
  city: 'Ayr',
  state: 'ON',
  zip: 'N0B',
  country: 'Canada',
  latitude: 43,
  longitude: -80,
};

/** A screen that binds the reported address back. */
@Component({
  imports: [SelectorAddressComponent],
  template: `<selector-address
    [address]="address()"
    [addresses]="saved"
    [useValidation]="true"
    (wChangeAddress)="reports.push($event); address.set($event)"
  />`,
})
class Screen {
  readonly address = signal<GivenAddress | undefined>(undefined);
  /**
   * Keeps the reports in order, so tests can check an index or the exact number. Each `show`
   * starts with an empty list, as it creates a new screen.
   */
  readonly reports: AddressInfo[] = [];
  readonly saved = [
    getFormattedClientAddress({ ...stored, name: 'Cottage', full_address: '1 Elm, Ayr' }),
  ];
}

/**
 * Stands in for the map dialog. Its inputs carry the names of the properties that `openMap` hands
 * to the modal service, and a click on the button returns the stored address through the callback.
 */
@Component({
  template: `<button id="there" (click)="addressSelected()(there)">
    {{ latitude() }}
  </button>`,
})
class FakeMapPicker {
  readonly latitude = input<number>();
  readonly addressSelected = input.required<(address: AddressInfo) => void>();
  readonly there = readAddress(stored);
}

describe('the address box', () => {
  let server: HttpTestingController;
  let fixture: ComponentFixture<Screen>;
  let screen: Screen;
  const isOnline = signal(true);

  // The `!` only quiets the compiler: a missing element still gives null, which several tests
  // expect.
  const find = (selector: string) => document.querySelector<HTMLInputElement>(selector)!;
  const line = () => find('#googlePlaceInput');
  const options = () => [...document.querySelectorAll<HTMLElement>('[role=option]')];
  const suggested = () => options().map((option) => option.getAttribute('aria-label'));
  // The timeout lets pending promise callbacks run first, so that change detection then renders
  // what they have set.
  const settle = async () => {
    await new Promise((resolve) => setTimeout(resolve));
    fixture.detectChanges();
  };

  async function show(address?: GivenAddress, modals = {}) {
    isOnline.set(true);
    server = startApp({}, [
      { provide: NetworkService, useValue: { isOnline, isOnline$: new Subject() } },
      { provide: MODAL_CONFIG, useValue: { modals } },
    ]);
    fixture = TestBed.createComponent(Screen);
    screen = fixture.componentInstance;
    screen.address.set(address);
    await settle();
  }

  // Focus comes first because the selector doesn't fold or unfold on a network change while one of
  // its inputs has the focus.
  async function type(box: HTMLInputElement, text: string) {
    box.focus();
    box.value = text;
    box.dispatchEvent(new Event('input'));
    await settle();
  }

  // A scripted click sends no mousedown and doesn't move the focus, so the focus only changes if
  // the clicked code does it.
  async function click(element: HTMLElement) {
    element.click();
    await settle();
  }

  async function network(online: boolean) {
    isOnline.set(online);
    await settle();
  }

  // Replies to the open request for exactly this text. Without descriptions it replies with an
  // error status, which plays a failing provider.
  async function answer(text: string, ...descriptions: string[]) {
    const predictions = descriptions.map((description) => ({
      description,
      place_id: description,
      structured_formatting: { main_text: description },
    }));
    const status = predictions.length ? 'OK' : 'OVER_QUERY_LIMIT';
    server.expectOne(({ params }) => params.get('input') === text).flush({ status, predictions });
    await settle();
  }

  // The id doubles as the street, so a test can recognize the picked place by its address.
  async function details(place_id: string) {
    const result = {
      formatted_address: place_id,
      geometry: { location: { lat: 1, lng: 2 } },
      address_components: [{ long_name: place_id, types: ['route'] }],
    };
    server
      .expectOne(({ params }) => params.get('place_id') === place_id)
      .flush({ status: 'OK', result });
    await settle();
  }

  // Freezing the address makes any write to it throw.
  it('shows what it is given, at the start and later, without reporting or changing it', async () => {
    await show(Object.freeze(stored));
    expect(line().value).toBe('1 Elm, Ayr, ON, N0B');
    screen.address.set({ ...stored, address: '2 Oak', city: '' });
    await click(find('#addressBoxExpand'));
    expect(find('#wInput_address').value).toBe('2 Oak');
    expect(find('[aria-invalid=true]').name).toBe('city');
    expect(screen.reports).toEqual([]);
  });

  it('reports a line that is typed and never picked, and leaves it as it is typed', async () => {
    await show(stored);
    await type(line(), '2 Elm,Ayr,  ON, N0B ');
    expect(line().value).toBe('2 Elm,Ayr,  ON, N0B ');
    expect(screen.reports).toMatchObject([
      { ...stored, address: '2 Elm', latitude: 0, longitude: 0 },
    ]);
    // Typing the original line again brings back latitude 43, because edits are compared with the
    // address as it was given, not with the last one typed.
    await type(line(), '1 Elm, Ayr, ON, N0B');
    expect(screen.reports[1]).toMatchObject(stored);

    await click(find('#googlePlaceInputClear'));
    expect(screen.reports[2]).toMatchObject({ address: '', country: 'Canada', latitude: 0 });
  });

  // The columns are the given address, the kind of place found and the expected latitude. A street
  // replaces the position only if there was none: 43 stays 43, but 0 becomes 1. A house replaces
  // 43 as well.
  it.each([
    ['keeps its place when only its street is found', stored, 'route', 43],
    ['takes the place of its house', stored, 'street_address', 1],
    ['without a place takes that of its street', { ...stored, latitude: 0 }, 'route', 1],
  ])('a corrected address %s', async (_, address, kind, latitude) => {
    await show(address);
    await click(find('#addressBoxExpand'));
    await type(find('#wInput_zip'), 'N0B 1E0');
    // Awaited only after the flush, as the lookup can't finish before its request is answered.
    const located = TestBed.inject(TypedAddresses).located();
    const call = await vi.waitFor(() => server.expectOne(({ url }) => url.includes('/geocode/')));
    const result = { geometry: { location: { lat: 1, lng: 2 } }, types: [kind] };
    call.flush({ status: 'OK', results: [result] });
    await located;
    expect(screen.reports.at(-1)).toMatchObject({ zip: 'N0B 1E0', latitude });
  });

  it('drops an answer for an older text, and keeps the saved addresses when the provider fails', async () => {
    await show();
    for (const text of ['e', 'el', 'elm']) await type(line(), text);
    // The box already says "elm", so this reply no longer matches the text and is dropped.
    await answer('el', 'Elba');
    expect(suggested()).toEqual(['Cottage: 1 Elm, Ayr']);
    await answer('elm');
    await answer('e', 'East');
    expect(suggested()).toEqual(['Cottage: 1 Elm, Ayr']);

    await click(options()[0]);
    expect(screen.reports.at(-1)).toMatchObject(stored);
    // Fails if a request is still open, so picking a saved address must not have asked for
    // details.
    server.verify();
  });

  it("doesn't open the list for an answer that comes after the user has left", async () => {
    await show();
    await type(line(), 'oak');
    line().blur();
    await answer('oak', 'Oak');
    expect(suggested()).toEqual([]);
  });

  it('asks for what a typed address lacks when the user leaves it', async () => {
    await show();
    await type(line(), '2 Oak');
    expect(find('#wInput_city')).toBeNull();
    line().blur();
    await vi.waitFor(() => expect(find('#wInput_city')).not.toBeNull());
  });

  it('unfolds for the focus at what a typed address lacks, and keeps "Add. info" when the line is corrected', async () => {
    await show();
    await type(line(), '5 Gravel Pit Road, Utopia');
    fixture.debugElement.query(By.directive(SelectorAddressComponent)).componentInstance.focus();
    await settle();
    // State comes before city in the order of the fields, and the typed line has left it empty.
    expect(document.activeElement).toBe(find('#wInput_state'));
    await type(find('#wInput_additionalInfo'), 'Blue gate');

    // Folding copies the additional information into the original address, from which the next
    // typed line is built. Without that, "Blue gate" would be lost.
    await click(find('#addressBoxExpand'));
    await type(line(), '15 Gravel Pit Road, Utopia');
    await click(find('#addressBoxExpand'));
    expect(find('#wInput_additionalInfo').value).toBe('Blue gate');
  });

  it('keeps "Add. info" when an address is picked, but at another place only what was typed', async () => {
    await show({ ...stored, additionalInfo: 'Blue gate' });
    const infoAfterPick = async (text: string, place: string) => {
      await type(line(), text);
      await answer(text, place);
      // Saved addresses are listed first, so the last option is the provider's.
      await click(options().at(-1)!);
      line().blur();
      await details(place);
      expect(screen.reports.at(-1)).toMatchObject({ address: place });
      return screen.reports.at(-1)!.additionalInfo;
    };
    expect(await infoAfterPick('elm, ayr', '1 Elm')).toBe('Blue gate');
    // "Blue gate" came with the given address and wasn't typed by the user, so it is dropped at
    // another place.
    expect(await infoAfterPick('fir', '9 Fir')).toBe('');
    expect(find('#wInput_additionalInfo')).toBeNull();

    await click(find('#addressBoxExpand'));
    await type(find('#wInput_additionalInfo'), 'Red gate');
    await click(find('#addressBoxExpand'));
    // "Red gate" was typed, so it survives the move to another place, and the parts unfold to let
    // the user check it.
    expect(await infoAfterPick('oak', '2 Oak')).toBe('Red gate');
    expect(find('#wInput_additionalInfo').value).toBe('Red gate');
  });

  it('counts a pick before its details come, and drops them when the user has typed on', async () => {
    await show();
    await type(line(), 'oak');
    await answer('oak', '2 Oak, Ayr, ON');
    await click(options()[0]);
    // Until the details arrive, the parts are read from the suggestion's text.
    expect(screen.reports.at(-1)).toMatchObject({ address: '2 Oak', city: 'Ayr', state: 'ON' });
    await type(line(), 'fir');
    await details('2 Oak, Ayr, ON');
    expect([line().value, screen.reports.at(-1)?.address]).toEqual(['fir', 'fir']);

    await answer('fir', 'Fir');
    await click(options()[0]);
    await details('Fir');
    expect(screen.reports.at(-1)).toMatchObject({ address: 'Fir', latitude: 1 });
  });

  it('follows the network, but not while the user types, and never folds away what they have filled in', async () => {
    await show();
    await network(false);
    expect([line(), find('#addressBoxExpand')]).toEqual([null, null]);
    await network(true);

    await type(line(), '2 Oak, Ayr');
    await network(false);
    expect([document.activeElement, line().value]).toEqual([line(), '2 Oak, Ayr']);
    await click(find('#addressBoxExpand'));
    expect(find('#wInput_city').value).toBe('Ayr');

    await type(find('#wInput_additionalInfo'), 'Red gate');
    // Without the blur, the focus alone would keep the parts open, and the test wouldn't show that
    // filled-in fields do so too.
    find('#wInput_additionalInfo').blur();
    await network(true);
    expect(find('#wInput_additionalInfo').value).toBe('Red gate');
  });

  it("opens the map picker, if there is one, at the device's position and takes its address", async () => {
    await show();
    expect(find('#addressBoxMap')).toBeNull();

    await show(undefined, { mapPicker: async () => FakeMapPicker });
    TestBed.inject(GpsService).latitude.set(51.5);
    // The second click comes while the first is still waiting for the keyboard to hide, so only
    // one dialog may open.
    find('#addressBoxMap').click();
    await click(find('#addressBoxMap'));
    // The address is empty and its latitude 0, so the picker starts at the device's 51.5.
    await vi.waitFor(() => expect(find('#there').textContent).toContain('51.5'));
    expect(TestBed.inject(ModalService).opened.size).toBe(1);
    await click(find('#there'));
    expect(screen.reports).toMatchObject([stored]);
    expect(line().value).toBe('1 Elm, Ayr, ON, N0B');
    TestBed.inject(ModalService).destroy();
  });
});
