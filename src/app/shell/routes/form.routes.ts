import { inject } from '@angular/core';
import { CanActivateFn, Router, Routes } from '@angular/router';
import { MetaGuard } from '../../core/meta/meta.guard';
import type { JobFormKind } from '../../fieldwork/forms/company-forms';
import { FormsService } from '../../fieldwork/forms/forms.service';
import { screen } from './route-helpers';

/** Guards a job's form: once it is filled, it opens only to be changed. */
export const JobFormGuard: CanActivateFn = async ({ paramMap, queryParamMap, data }) => {
  const jobForm = data['jobForm'] as JobFormKind | undefined;
  if (!jobForm || queryParamMap.get('edit')) return true;
  const router = inject(Router);
  if (!(await inject(FormsService).isFilled(Number(paramMap.get('id')), jobForm))) return true;
  // the user stays where they are, and an app that starts here has to show something
  return router.navigated ? false : router.parseUrl('/');
};

const form = (path: string, jobForm?: JobFormKind) =>
  screen(path, 'Form', {
    canActivate: [MetaGuard, JobFormGuard],
    data: { meta: { title: 'Form' }, jobForm },
    loadComponent: async () =>
      (await import('../../fieldwork/forms/form.screen')).FormPageComponent,
  });

/** The forms of the company's form service, at `/form`. */
export const formRoutes: Routes = [
  form('job/:id/:client_id', 'safety'),
  form('finish/:id/:client_id', 'finish'),
  form('tracker/:used_as/:id'),
  form('app/:used_as/:id'),
  form('estimate/:used_as/:id'),
  form('event/:used_as/:id'),
  form('general/:id'),
  form(':id'),
];
