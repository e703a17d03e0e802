import { DOCUMENT, inject, Service } from '@angular/core';
import { Meta, Title } from '@angular/platform-browser';
import { Route, Router } from '@angular/router';
import { CORE_CONFIG } from '../core-config';

const reserved = ['title', 'titleSuffix'];

const attributeOf = (tag: string) => (/^(og|twitter):/.test(tag) ? 'property' : 'name');

/** The title of the browser's tab, and the tags in the page's head that say the same. */
@Service()
export class MetaService {
  private readonly document = inject(DOCUMENT);
  private readonly title = inject(Title);
  private readonly tags = inject(Meta);
  private readonly settings = inject(CORE_CONFIG).meta ?? {};

  defaults: Record<string, string> = this.settings.defaults ?? {};

  constructor() {
    if (this.settings.warnMissingGuard !== false) this.checkRoutes(inject(Router).config);
  }

  setDefaults(defaults: Record<string, string>): void {
    this.defaults = defaults;
  }

  setTitle(title?: string, titleSuffix?: string): this {
    let text = title ?? this.defaults['title'] ?? '';
    if (this.settings.useTitleSuffix) text += titleSuffix ?? this.defaults['titleSuffix'] ?? '';
    this.write('title', text);
    this.write('og:title', text);
    this.title.setTitle(text);
    return this;
  }

  setTag(tag: string, value?: string, attribute?: string): this {
    if (reserved.includes(tag)) {
      throw new Error(
        `Attempt to set ${tag} through 'setTag': 'title' and 'titleSuffix' are reserved tag names. Please use 'MetaService.setTitle' instead`,
      );
    }
    const content = value ?? this.defaults[tag] ?? '';
    this.write(tag, content, attribute);
    if (tag === 'description') {
      this.write('og:description', content, attribute);
      this.write('twitter:description', content, attribute);
    }
    return this;
  }

  removeTag(tag: string, attribute = attributeOf(tag)): void {
    this.tags.removeTag(`${attribute}="${tag}"`);
  }

  /** Adds a link to the page's head for each relation. */
  setLink(links: Record<string, string>): this {
    for (const [rel, href] of Object.entries(links)) {
      const link = this.document.createElement('link');
      Object.assign(link, { rel, href });
      this.document.head.append(link);
    }
    return this;
  }

  private write(tag: string, content: string, attribute = attributeOf(tag)): void {
    this.tags.updateTag({ [attribute]: tag, content }, `${attribute}="${tag}"`);
  }

  private checkRoutes(routes: Route[]): void {
    const byDefault = Object.keys(this.defaults).length > 0;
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
}
