import { inject, Service } from '@angular/core';
import { ActivatedRouteSnapshot, CanActivate } from '@angular/router';
import { MetaService } from './meta.service';

/**
 * Type of a route's `data.meta`. Any other field is named after an attribute, and holds the contents of the meta tags
 * with that attribute.
 */
export interface RouteMeta {
  /** Title of the page; without one, the previous screen's title stays. */
  title?: string;
  titleSuffix?: string;
  /** Addresses of the page's links by their `rel`. */
  links?: Record<string, string>;
  disableUpdate?: boolean;
  [attribute: string]: unknown;
}

/** Sets the title and the meta tags of the route that is entered. Lets every route open. */
@Service()
export class MetaGuard implements CanActivate {
  private readonly meta = inject(MetaService);

  canActivate(route: Pick<ActivatedRouteSnapshot, 'data'>): true {
    const routeMeta: RouteMeta = route.data?.['meta'] ?? {};
    const { title, titleSuffix, links, disableUpdate, ...groups } = routeMeta;
    if (disableUpdate) return true;
    if (title) this.meta.setTitle(title, titleSuffix);
    if (links) this.meta.setLink(links);
    for (const [attribute, tags] of Object.entries(groups)) {
      for (const [tag, content] of Object.entries(tags as Record<string, string>)) {
        this.meta.setTag(tag, content, attribute);
      }
    }
    for (const [tag, content] of Object.entries(this.meta.defaults)) {
      const settled = ['title', 'titleSuffix', 'links'].includes(tag) || tag in routeMeta;
      if (!settled) this.meta.setTag(tag, content);
    }
    return true;
  }

  // Part of the class's interface, not used by the app's screens.

  static readonly IDENTIFIER = 'MetaGuard';
}
