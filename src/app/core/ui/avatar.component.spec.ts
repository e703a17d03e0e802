/*
 * Drives one avatar through a missing address, a failed photo, a loaded photo and a cleared
 * address. The photo events are dispatched by hand, so no network decides the outcome, and the
 * steps build on each other because the component keeps its state between them.
 */
import { TestBed } from '@angular/core/testing';
import { AvatarComponent } from './avatar.component';

it('shows initials until a photo has loaded, and again when one fails', async () => {
  const fixture = TestBed.createComponent(AvatarComponent);
  const element: HTMLElement = fixture.nativeElement;
  const show = async (address: string) => {
    fixture.componentRef.setInput('avaImageUrl', address);
    await fixture.whenStable();
  };
  const photo = async (event: string) => {
    element.querySelector('img')?.dispatchEvent(new Event(event));
    await fixture.whenStable();
  };
  // The second value is undefined when there is no image element, '0' while the image is still
  // hidden behind the initials, and '' once it has loaded and the inline opacity is gone.
  const seen = () => [element.textContent?.trim(), element.querySelector('img')?.style.opacity];

  fixture.componentRef.setInput('avaShortName', 'JM');
  await show('');
  expect(seen()).toEqual(['JM', undefined]);
  await show('missing.jpg');
  await photo('error');
  expect(seen()).toEqual(['JM', undefined]);
  // A new address also resets the earlier failure, so the image element is created again.
  await show('june.jpg');
  expect(seen()).toEqual(['JM', '0']);
  await photo('load');
  expect(seen()).toEqual(['', '']);
  await show('');
  expect(seen()).toEqual(['JM', undefined]);
});
