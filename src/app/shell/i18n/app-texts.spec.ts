/*
 * Checks the real texts together with the `TextsService` from `core`, which gets them through the
 * `TEXTS` token. The tests separate the texts that are there from the start from those that come
 * after `load`, and rely on ngx-translate returning the key itself when no text is found.
 */
import { TestBed } from '@angular/core/testing';
import { provideTranslateService, TranslateService } from '@ngx-translate/core';
import { TEXTS, TextsService } from '../../core/language/texts.service';
import { appTexts } from './app-texts';

function texts() {
  TestBed.configureTestingModule({
    providers: [
      provideTranslateService({ fallbackLang: 'en' }),
      { provide: TEXTS, useValue: appTexts },
    ],
  });
  const service = TestBed.inject(TextsService);
  const translate = TestBed.inject(TranslateService);
  return { service, translate, say: (key: string) => translate.instant(key) as string };
}

describe('the app’s texts', () => {
  it('says what sign-in needs in every language without loading anything', async () => {
    const { service, say } = texts();
    await service.use('fr');
    expect(say('lg.signIn')).toBe('Se connecter');
    // Not among the starting texts, and `load` hasn't been called, so the key comes back.
    expect(say('u.clients')).toBe('u.clients');
  });

  it('says everything once loaded, and follows a switch of the language', async () => {
    const { service, say } = texts();
    await service.use('ar');
    await service.load();
    expect(say('u.clients')).toBe('العملاء');
    await service.use('sp');
    expect(say('u.clients')).toBe('Clientes');
  });

  it('loads a language only when it is chosen', async () => {
    const { service, translate, say } = texts();
    await service.use('fr');
    await service.load();
    // Sign-in is therefore Spanish, while `u.estimates` falls back to the English text that `load`
    // fetched.
    translate.use('sp'); // without the service: the Spanish texts that are loaded
    expect([say('lg.signIn'), say('u.estimates')]).toEqual(['Iniciar sesión', 'Estimates']);
    await service.use('sp');
    expect(say('u.estimates')).toBe('Cotizaciones');
  });

  it.each(['ca', 'uk'])('shows English under %s, which has no texts of its own', async (code) => {
    const { service, say } = texts();
    // French is loaded first, so the test would notice if the previous language stayed on.
    await service.use('fr');
    await service.load();
    await service.use(code);
    expect(say('u.estimates')).toBe('Estimates');
  });

  it('shows a key that no group holds, and any other text, as it is', async () => {
    const { service, say } = texts();
    await service.use('en');
    await service.load();
    expect([say('a.nothing'), say('Olivia Hart')]).toEqual(['a.nothing', 'Olivia Hart']);
  });
});
