import { inject, Service } from '@angular/core';
import { ActivatedRouteSnapshot, CanActivate } from '@angular/router';
import { MetaService } from './meta.service';

/** `data.meta` of a route. Any other field is named after an attribute and holds tags by it, with their contents. */
export interface RouteMeta {
  /** Without one, the title of the screen before stays. */
  title?: string;
  titleSuffix?: string;
  /** Addresses by relation. */
  links?: Record<string, string>;
  disableUpdate?: boolean;
  [attribute: string]: unknown;
}

/** Gives the page the title and the tags of the route that is entered. Lets every route open. */
@Service()
export class MetaGuard implements CanActivate {
  static readonly IDENTIFIER = 'MetaGuard';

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
}
