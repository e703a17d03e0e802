import { inject, Service, signal } from '@angular/core';
import { Route, Router, Routes } from '@angular/router';

/** Tells which addresses have a screen, so that menus can hide the entries that lead nowhere. */
@Service()
export class ScreensService {
  private readonly router = inject(Router);
  /** The route table with the areas' route files filled in. */
  private readonly routes = signal<Routes>([]);

  /** Loads the route files of all areas. The signed-in frame waits for this, so its screens never have to. */
  async load(): Promise<void> {
    this.routes.set(await Promise.all(this.router.config.map(withChildren)));
  }

  /** Takes a path such as "/estimator/client/profile/10001". */
  hasScreen(path: string): boolean {
    return matches(this.routes(), segmentsOf(path));
  }
}

const segmentsOf = (path: string) => path.split('/').filter(Boolean);

async function withChildren({ loadChildren, ...route }: Route): Promise<Route> {
  if (!loadChildren) return route;
  try {
    return { ...route, children: (await loadChildren()) as Routes };
  } catch (error) {
    // The other areas must still work. This one has no screens until the next `load`.
    console.error(`Error while loading the routes of ${route.path}`, error);
    return { ...route, children: [] };
  }
}

/** A route file inside an area isn't loaded: every address below it counts as a screen. */
function matches(routes: Routes, segments: string[]): boolean {
  return routes.some(({ path = '', redirectTo, children, loadChildren }) => {
    if (path === '**' || redirectTo !== undefined) return false;
    const own = segmentsOf(path);
    const fits = own.every((part, i) => part === segments[i] || (part[0] === ':' && segments[i]));
    if (!fits) return false;
    const rest = segments.slice(own.length);
    return children?.length ? matches(children, rest) : !!loadChildren || !rest.length;
  });
}
