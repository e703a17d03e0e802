/*
 * Runs the guard and the service together against the real document head. `start` configures a
 * router and the defaults and creates the service, and `content` reads back what a tag holds. The
 * first test navigates, so that the guard calls the service; the others call the service directly
 * or watch what its constructor logs.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter, Router, Routes } from '@angular/router';
import { CoreModule } from '../core-config';
import { MetaGuard, RouteMeta } from './meta.guard';
import { MetaService } from './meta.service';

const defaults = { title: 'Quorvin', titleSuffix: ' | Quorvin', author: 'Fernhollow' };
const screen = (path: string, meta?: RouteMeta) => ({
  path,
  canActivate: [MetaGuard],
  data: { meta },
  children: [],
});

/**
 * Injecting the service runs its route check at once, so a spy on the console has to be in place
 * before this call.
 */
function start(routes: Routes): MetaService {
  TestBed.configureTestingModule({
    providers: [
      provideRouter(routes),
      CoreModule.forRoot({ meta: { useTitleSuffix: true, defaults } }),
    ],
  });
  return TestBed.inject(MetaService);
}

const content = (selector: string) =>
  document.head.querySelector<HTMLMetaElement>(`meta[${selector}]`)?.content;

describe('page titles and tags', () => {
  // The head outlives a test, and a tag left in it would be found and reused by the next one.
  afterEach(() => document.head.querySelectorAll('meta').forEach((tag) => tag.remove()));

  it('follow the route, and stay when it has none', async () => {
    const description = 'Leads on a map';
    // Only "map" sets a title. The guard skips the empty one of "estimate", returns early for
    // "form", and finds no `meta` on "plain", so the title must stay the same on all four.
    start([
      screen('map', { title: 'Leads Map', name: { description } }),
      screen('estimate', { title: '' }),
      screen('form', { title: 'Form', disableUpdate: true }),
      screen('plain'),
    ]);
    const router = TestBed.inject(Router);
    for (const path of ['map', 'estimate', 'form', 'plain']) {
      await router.navigateByUrl(path);
      expect([document.title, content('name="title"'), content('property="og:title"')]).toEqual(
        Array(3).fill('Leads Map | Quorvin'),
      );
    }
    // The later routes rewrite only the defaults, which hold no description, so that of "map" is
    // still there.
    expect(content('name="description"')).toBe(description);
    expect(content('name="author"')).toBe('Fernhollow');
  });

  it('take what is given, also an empty text, before the defaults', () => {
    const meta = start([]);
    // No arguments give "Quorvin" + " | Quorvin". An empty title with the default suffix gives " |
    // Quorvin", whose leading space is dropped when `document.title` is read.
    const titles = [[], ['Estimates', ''], ['', undefined]].map(([title, suffix]) => {
      meta.setTitle(title, suffix);
      return document.title;
    });
    expect(titles).toEqual(['Quorvin | Quorvin', 'Estimates', '| Quorvin']);
  });

  it('describe the page three times, and refuse the title as a tag', () => {
    const meta = start([]).setTag('description', 'Trees');
    const places = [
      'name="description"',
      'property="og:description"',
      'property="twitter:description"',
    ];
    expect(places.map(content)).toEqual(['Trees', 'Trees', 'Trees']);
    expect(() => meta.setTag('titleSuffix', 'x')).toThrow(/reserved tag names/);
  });

  it('warn of routes that lack the guard', () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue();
    // "bare" is reported because defaults exist, "map" has the guard, and the last route only
    // redirects. That makes one warning for the route and one closing hint.
    start([{ path: 'bare', children: [] }, screen('map'), { path: '**', redirectTo: 'map' }]);
    expect(warn.mock.calls.map(([text]) => text)).toEqual([
      expect.stringContaining('Route with path "bare" has default meta tags'),
      expect.stringContaining('warnMissingGuard'),
    ]);
    warn.mockRestore();
  });
});
