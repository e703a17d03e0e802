/*
 * Checks which style properties survive a restart, played by a fresh injector over the same
 * `localStorage`.
 */
import { TestBed } from '@angular/core/testing';
import { UiService } from './ui.service';

describe('UiService', () => {
  const start = () => TestBed.resetTestingModule().inject(UiService);
  const property = (name: string) => document.documentElement.style.getPropertyValue(name);

  beforeEach(() => {
    localStorage.clear();
    document.documentElement.removeAttribute('style');
  });

  it('brings remembered properties back, and lets them hold over passing ones', () => {
    start().set({ '--main': 'teal', '--page': 'white' }, 'local');
    // With the page's styles gone, teal can only come back through the constructor.
    document.documentElement.removeAttribute('style');
    const ui = start();
    ui.set({ '--main': 'red', '--text': 'black' });
    ui.set({ '--text': 'blue' }, 'elsewhere.example');
    // Red loses to the stored teal, and blue is meant for another host, so black stays.
    expect(['--main', '--text'].map(property)).toEqual(['teal', 'black']);
    ui.remove('--main --page');
    expect(start().get()).toEqual({});
  });

  it('starts without what it cannot read', () => {
    localStorage.setItem('css_variables', '{broken');
    expect(start().get()).toEqual({});
  });
});
