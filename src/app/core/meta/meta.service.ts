/*
 * Writes the title and the meta tags into the document's head. `setTitle` and `setTag` first
 * choose a text, the given one before the default, and pass it to `write`, which reuses the
 * element with that name or creates it. The defaults are shared state that `MetaGuard` also reads
 * on navigation. When the service is created in development, it also looks through the router's
 * routes for ones that have meta tags but not the guard.
 */
import { DOCUMENT, inject, Service } from '@angular/core';
import { Route, Router } from '@angular/router';
import { CORE_CONFIG } from '../core-config';

declare const ngDevMode: unknown;
const reserved = ['title', 'titleSuffix'];

const attributeOf = (tag: string) => (/^(og|twitter):/.test(tag) ? 'property' : 'name');

/** Sets the title of the browser's tab, and the meta tags that repeat it. */
@Service()
export class MetaService {
  private readonly document = inject(DOCUMENT);
  private readonly settings = inject(CORE_CONFIG).meta ?? {};

  defaults: Record<string, string> = this.settings.defaults ?? {};

  constructor() {
    // Angular's production builds set `ngDevMode` to false, so the check runs in development only.
    // A missing `warnMissingGuard` counts as true.
    if (ngDevMode && this.settings.warnMissingGuard !== false)
      checkRoutes(inject(Router).config, Object.keys(this.defaults).length > 0);
  }

  setTitle(title?: string, titleSuffix?: string): this {
    // `??` lets an empty title or suffix through: `setTitle('Estimates', '')` gives "Estimates"
    // without the default suffix.
    let text = title ?? this.defaults['title'] ?? '';
    if (this.settings.useTitleSuffix) text += titleSuffix ?? this.defaults['titleSuffix'] ?? '';
    this.write('title', text);
    this.write('og:title', text);
    this.document.title = text;
    return this;
  }

  setTag(tag: string, value?: string, attribute?: string): this {
    // Through this method a title would get no suffix and wouldn't reach the browser's tab.
    if (reserved.includes(tag)) {
      throw new Error(
        `Attempt to set ${tag} through 'setTag': 'title' and 'titleSuffix' are reserved tag names. Please use 'MetaService.setTitle' instead`,
      );
    }
    const content = value ?? this.defaults[tag] ?? '';
    this.write(tag, content, attribute);
    // Without an `attribute`, `write` chooses one for each of the three: `name` for "description",
    // `property` for the two with a prefix.
    if (tag === 'description') {
      this.write('og:description', content, attribute);
      this.write('twitter:description', content, attribute);
    }
    return this;
  }

  /** Adds a link to the page's head for each `rel`. */
  setLink(links: Record<string, string>): this {
    for (const [rel, href] of Object.entries(links)) {
      const link = this.document.createElement('link');
      Object.assign(link, { rel, href });
      this.document.head.append(link);
    }
    return this;
  }

  /**
   * The lookup uses the same attribute and name that a new element gets, so a later call
   * overwrites the element instead of adding a second one.
   */
  private write(tag: string, content: string, attribute = attributeOf(tag)): void {
    let element = this.tag(tag, attribute);
    if (!element) {
      element = this.document.createElement('meta');
      element.setAttribute(attribute, tag);
      this.document.head.append(element);
    }
    element.content = content;
  }

  private tag(tag: string, attribute: string): HTMLMetaElement | null {
    return this.document.head.querySelector(`meta[${attribute}="${tag}"]`);
  }

  // Part of the service's interface, not used by the app's screens.

  setDefaults(defaults: Record<string, string>): void {
    this.defaults = defaults;
  }

  removeTag(tag: string, attribute = attributeOf(tag)): void {
    this.tag(tag, attribute)?.remove();
  }
}

function checkRoutes(routes: Route[], byDefault: boolean): void {
  // With defaults present, a route without its own `meta` counts too, as the guard would write the
  // defaults for it. The guard is recognised by its `IDENTIFIER`, because importing the class here
  // would make the two modules import each other.
  const missing = routes.filter(
    (route) =>
      route.redirectTo === undefined &&
      (route.data?.['meta'] || byDefault) &&
      !route.canActivate?.some((guard) => Object(guard).IDENTIFIER === 'MetaGuard'),
  );
  for (const { path, data } of missing) {
    console.warn(
      `Route with path "${path}" has ${data?.['meta'] ? '' : 'default '}meta tags, but does not use MetaGuard. Please add MetaGuard to the canActivate array in your route configuration`,
    );
  }
  if (missing.length) {
    console.warn(
      'To disable these warnings, set metaConfig.warnMissingGuard: false in your MetaConfig passed to MetaModule.forRoot()',
    );
  }
}
