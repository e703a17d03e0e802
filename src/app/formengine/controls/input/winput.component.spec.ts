/*
 * Renders the input component on its own and checks two things in each situation: what its boxes
 * show, and what it reports through `wChangeInput`. Values come in through `give`, as from a
 * parent, or through native events, as from a user. The distinction matters because only the
 * user's changes may be reported.
 */
import { TestBed } from '@angular/core/testing';
import { FormControl } from '@angular/forms';
import { provideTranslateService } from '@ngx-translate/core';
import { WInputComponent } from './winput.component';
import { loadMaskLibrary } from './mask-library';

async function show(inputs: Record<string, unknown>) {
  const fixture = TestBed.createComponent(WInputComponent);
  const reports: unknown[] = [];
  // Subscribed before the first inputs are given, so a report caused merely by showing the initial
  // value would be caught too.
  fixture.componentInstance.wChangeInput.subscribe((value) => reports.push(value));
  const give = (changed: Record<string, unknown>) => {
    Object.entries(changed).forEach(([name, value]) => fixture.componentRef.setInput(name, value));
    return fixture.whenStable();
  };
  await give(inputs);
  const boxes = [...(fixture.nativeElement as HTMLElement).querySelectorAll('input')];
  const type = (text: string) => {
    boxes[0].value = text;
    // Setting `value` from code fires no event, so the component would otherwise notice nothing.
    boxes[0].dispatchEvent(new Event('input'));
    return fixture.whenStable();
  };
  return { boxes, reports, give, type };
}

beforeEach(() => TestBed.configureTestingModule({ providers: [provideTranslateService()] }));

// Numbers are capped at `max`, or at 1000000 without one. In the second row the cap equals the
// value already bound, so the box must be rewritten although that value stays the same. Items
// match regardless of case, and text that matches none is reported as typed.
it.each([
  [{ type: 'number' }, '2500000', '1000000', '1000000'],
  [{ type: 'number', max: 100, set: '100' }, '1005', '100', '100'],
  [{ type: 'number', max: 100 }, '99.5', '99.5', '99.5'],
  [{ items: ['Yes', 'No'], returnType: 'id' }, 'yes', 'yes', 'Yes'],
  [{ items: [{ name: 'Oak', id: 3 }] }, 'OAK', 'OAK', { name: 'Oak', id: 3 }],
  [{ items: ['Yes'] }, 'yes!', 'yes!', 'yes!'],
])('%j, typed %s, shows %s and reports %j', async (inputs, typed, shown, reported) => {
  const { boxes, reports, type } = await show(inputs);
  await type(typed);
  expect([boxes[0].value, reports]).toEqual([shown, [reported]]);
});

it('is empty for the very next key after its clear button', async () => {
  const { boxes, reports } = await show({ set: 'oak', clearable: true });
  boxes[0].parentElement!.querySelector('button')!.click();
  // Nothing is awaited after the click, so the box has to be empty at once and not just after the
  // next rendering.
  expect([boxes[0].value, reports]).toEqual(['', ['']]);
});

it('a number that comes back while it is typed keeps the zeros of its text', async () => {
  const { boxes, give, type } = await show({ type: 'number', set: 1 });
  // The typed text is spared only while the box has the focus. There 2 equals "2.0" as a number
  // and leaves it alone, but 3 differs and replaces it.
  boxes[0].focus();
  await type('2.0');
  await give({ set: 2 });
  expect(boxes[0].value).toBe('2.0');
  await give({ set: 3 });
  expect(boxes[0].value).toBe('3');
});

it('shows what it is given, by `set` or by its form control, and reports none of it', async () => {
  const formControl = new FormControl('oak');
  const { boxes, reports, give, type } = await show({ formControl });
  expect(boxes[0].value).toBe('oak');
  await give({ set: 'elm' });
  expect([boxes[0].value, formControl.value]).toEqual(['elm', 'elm']);
  formControl.setValue('ash');
  // Changes no input; it only waits until the control's new value has been rendered.
  await give({});
  expect([boxes[0].value, reports]).toEqual(['ash', []]);
  await type('fir');
  expect([formControl.value, reports]).toEqual(['fir', ['fir']]);
});

it('a form control is invalid while its text doesn’t fill the mask', async () => {
  // Without the library any text counts as filling the mask, and the error expected below would
  // not appear.
  await loadMaskLibrary();
  const formControl = new FormControl('123');
  const { give } = await show({ formControl, inputMask: { mask: '99-99' } });
  expect(formControl.errors).toEqual({ inputMask: true });
  // Four digits fill the mask, and an empty text isn't held to it.
  for (const set of ['1234', '']) {
    await give({ set });
    expect(formControl.errors).toBeNull();
  }
});

it('a masked text takes a digit before its like where there is room, and is typed over when it is selected', async () => {
  await loadMaskLibrary();
  const inputMask = { mask: '(999) 999-9999', jitMasking: true };
  const { boxes, reports } = await show({ inputMask, set: '7055550100' });
  const [box] = boxes;
  const type = (data: string, from: number, to = from) => {
    box.setSelectionRange(from, to);
    // Both `beforeinput` handlers leave an event alone that can't be cancelled. A dispatched event
    // inserts nothing by itself, so each change seen here is the directive's own.
    const options = { data, inputType: 'insertText', cancelable: true };
    box.dispatchEvent(new InputEvent('beforeinput', options));
  };
  expect(box.value).toBe('(705) 555-0100');
  // Position 6 is just before the first 5 of "555". All ten digits are there, so the old text is
  // written back without a report.
  type('5', 6);
  expect([box.value, reports]).toEqual(['(705) 555-0100', []]);
  // Typing over "0100" leaves seven digits, which gives the next 5 room: "(705) 555-1" becomes
  // "(705) 555-51".
  type('1', 10, 14);
  type('5', 6);
  expect(reports).toEqual(['(705) 555-1', '(705) 555-51']);
  type('٤', 0, box.value.length);
  expect(reports.at(-1)).toBe('(4');
});

it('radio buttons go by names in small letters, and hand back the item', async () => {
  const items = [{ name: 'Estimate' }, { name: 'Invoice' }, { name: 'lead' }];
  const { boxes, reports, give } = await show({
    type: 'radio',
    items,
    set: 'estimate',
    labels: { Invoice: 'Bill' },
    isCapitalize: true,
    disabledItems: ['invoice'],
  });
  const seen = () =>
    boxes.map((box) => [box.labels![0].textContent.trim(), box.checked, box.disabled]);
  // `labels` is keyed by the item's own name, while `set` and `disabledItems` give it in small
  // letters.
  expect(seen()).toEqual([
    ['Estimate', true, false],
    ['Bill', false, true],
    ['Lead', false, false],
  ]);
  boxes[2].click();
  await give({});
  expect([boxes[2].checked, reports]).toEqual([true, [items[2]]]);
});
