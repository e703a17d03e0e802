import {
  afterRenderEffect,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { ActivatedRoute, NavigationEnd, NavigationSkipped, Router } from '@angular/router';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { filter, startWith } from 'rxjs';
import { isTemporaryId } from '../../../core/records';
import { IconComponent } from '../../../core/ui/icon.component';
import { FrameService } from '../../../core/frame.service';
import { ConfigService } from '../../../company/config.service';
import type { ProjectTab } from '../project.model';
import { ProjectStagesService } from '../project-stages.service';
import { ProjectService } from '../project.service';
import { ProjectTabsComponent } from './project-tabs.component';

interface Step {
  id: string;
  icon: string;
  label: string;
  count?: number;
  /** The tab that the step opens; undefined if the record is still to be made, which a tap then does. */
  tab?: ProjectTab;
  create?: () => unknown;
  isActive?: boolean;
  /** Whether the step stands beside the way from lead to invoice, such as the notes. */
  isAside?: boolean;
}

/** The screen of a project, from its lead to its payments. It stays when the address names another tab or project. */
@Component({
  selector: 'client-project',
  imports: [IconComponent, ProjectTabsComponent, TranslatePipe],
  templateUrl: './client-project.screen.html',
})
export class ClientProjectComponent {
  private readonly route = inject(ActivatedRoute);
  private readonly stages = inject(ProjectStagesService);
  protected readonly projects = inject(ProjectService);
  protected readonly tab = this.projects.tab;

  protected readonly steps = computed((): Step[] => {
    const { estimate, workorder, invoices, payments } = this.projects;
    const count = invoices().length;
    const steps: (Step | false)[] = [
      { id: 'prTabLead', icon: 'phone-incoming', label: 'c.lead', tab: 'lead' },
      {
        id: 'prTabEstimate',
        icon: 'clipboard',
        label: 'c.estimate',
        tab: estimate() && 'estimate',
        create: () => this.stages.createEstimate(),
      },
      {
        id: 'prTabWorkorder',
        icon: 'briefcase',
        label: 'c.workorder',
        tab: workorder() && 'workorder',
        create: () => this.stages.createWorkorder(),
      },
      {
        id: 'prTabInvoice',
        icon: 'dollar-sign',
        label: count ? 'c.invoices' : 'c.invoice',
        count,
        tab: count ? 'invoices' : undefined,
        create: () => this.stages.createInvoice(),
      },
      !!payments().length && {
        id: 'prTabPayments',
        icon: 'credit-card',
        label: 'c.payments',
        tab: 'payments',
        isAside: true,
      },
      { id: 'prTabNotes', icon: 'edit', label: 'cl.notes', tab: 'notes', isAside: true },
    ];
    const active = this.tab() === 'invoice' ? 'invoices' : this.tab();
    return steps
      .flatMap((step) => step || [])
      .map((step) => ({
        ...step,
        isActive: !!step.tab && step.tab === active,
      }));
  });

  private readonly stem = viewChild<ElementRef<HTMLElement>>('stem');

  constructor() {
    const frame = inject(FrameService);
    const translate = inject(TranslateService);
    effect(() => {
      const id = this.projects.projectId();
      const no = isTemporaryId(id) ? translate.instant('e.noId') : id || '';
      frame.pageTitle.set(`${translate.instant('cl.project')} ${no}`);
    });

    // a message about the open project leads to the address that is there already
    const isEnd = (event: unknown) =>
      event instanceof NavigationEnd || event instanceof NavigationSkipped;
    inject(Router)
      .events.pipe(filter(isEnd), startWith(undefined), takeUntilDestroyed())
      .subscribe((event) => this.showAddress(!(event instanceof NavigationEnd)));

    afterRenderEffect(() => {
      this.tab();
      const active = this.stem()?.nativeElement.querySelector('._active');
      active?.scrollIntoView({ inline: 'center', block: 'nearest' });
    });

    const { workorderStatuses } = inject(ConfigService);
    inject(DestroyRef).onDestroy(() => {
      this.projects.close();
      // those that were added for the records of this project alone
      workorderStatuses.update((all) => all.filter(({ id }) => id >= 0));
    });
  }

  protected choose({ tab, create }: Step): void {
    if (tab) this.projects.setTab(tab);
    else create?.();
  }

  private showAddress(isAsked: boolean): void {
    const { projects } = this;
    const params = this.route.snapshot.firstChild?.params ?? {};
    const { tab } = params;
    const id = Number(params['projectId']) || 0;
    const invoiceId = Number(params['invoiceId']) || undefined;
    // a tab that was chosen here is shown before it stands in the address
    const isShown =
      id === projects.projectId() && tab === projects.tab() && invoiceId === projects.invoiceId();
    // no spinner over a project that is on the screen already
    const isThere = id === projects.projectId() && !!projects.project();
    projects.tab.set(tab as ProjectTab);
    projects.invoiceId.set(invoiceId);
    if (isAsked || !isShown) void projects.load(id, !isThere);
  }
}
