import { inject, type Type } from '@angular/core';
import type { Routes } from '@angular/router';
import { UiService } from '../app/core/ui/ui.service';

/** The pages by their addresses, in the order of the alphabet. */
const pages: Record<string, () => Promise<{ default: Type<unknown> }>> = {
  address: () => import('./address.screen'),
  choosers: () => import('./choosers.screen'),
  contacts: () => import('./contacts.screen'),
  dates: () => import('./dates.screen'),
  forms: () => import('./forms.screen'),
  inputs: () => import('./inputs.screen'),
  job: () => import('./job.screen'),
  lists: () => import('./lists.screen'),
  money: () => import('./money.screen'),
  people: () => import('./people.screen'),
  records: () => import('./records.screen'),
  renderer: () => import('./renderer.screen'),
  richtext: () => import('./rich-text.screen'),
  select: () => import('./select.screen'),
  workorders: () => import('./workorders.screen'),
};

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
