/*
 * Makes the routes of the bench from one table, in which a page's key serves as its path, its
 * title and its name in the contents.
 */
import { inject, type Type } from '@angular/core';
import type { Routes } from '@angular/router';
import { UiService } from '../app/core/ui/ui.service';

/** The pages by their addresses, in the order of the alphabet. */
const pages: Record<string, () => Promise<{ default: Type<unknown> }>> = {
  // Imported on demand, so a page's code loads only when it is opened.
  job: () => import('./job.screen'),
  renderer: () => import('./renderer.screen'),
  workorders: () => import('./workorders.screen'),
};

/**
 * The title is set by a resolver, so it is in place before the page is activated. The contents
 * page has an empty path and falls back to 'bench'.
 */
export const benchRoutes: Routes = [
  {
    path: '',
    loadComponent: () => import('./contents.screen'),
    data: { pages: Object.keys(pages) },
  },
  ...Object.entries(pages).map(([path, loadComponent]) => ({ path, loadComponent })),
].map((route) => ({
  ...route,
  resolve: { title: () => inject(UiService).pageTitle.set(route.path || 'bench') },
}));
