/** The app as it is released, with a way for the test to use it as its screens do. */
import { bootstrapApplication } from '@angular/platform-browser';
import { firstValueFrom } from 'rxjs';
import { ClientService } from '../../../../src/app/clients/client.service';
import { TaskService } from '../../../../src/app/estimatorhome/task/task.service';
import { EventsService } from '../../../../src/app/fieldwork/events.service';
import { LeadService } from '../../../../src/app/leads/lead.service';
import { ReplayService } from '../../../../src/app/offline/replay/replay.service';
import { SyncService } from '../../../../src/app/offline/sync.service';
import { WaitingWorkService } from '../../../../src/app/offline/waiting-work.service';
import { AppRootComponent } from '../../../../src/app/shell/app-root.component';
import { appConfig } from '../../../../src/app/shell/app.config';
import { failStart } from '../../../../src/app/shell/start';
import { TreeInventoryService } from '../../../../src/app/treeinventory/tree-inventory.service';
import { type Chaos, CREW_DAY } from '../edits';
import { EditsService } from './edits.service';

bootstrapApplication(AppRootComponent, appConfig).then(({ injector }) => {
  const [clients, leads] = [injector.get(ClientService), injector.get(LeadService)];
  const [tasks, jobs] = [injector.get(TaskService), injector.get(EventsService)];
  const [replay, work] = [injector.get(ReplayService), injector.get(WaitingWorkService)];
  const trees = injector.get(TreeInventoryService);
  const edits = injector.get(EditsService);
  const chaos: Chaos = {
    play: (edit) => edits.play(edit),
    look: async (seen) => {
      await Promise.all([
        jobs.loadMany(CREW_DAY, CREW_DAY),
        ...seen.clients.map((id) => clients.fetch(id)),
        ...seen.leads.map((id) => leads.fetch(id)),
        ...seen.tasks.map((id) => tasks.fetch(id)),
        ...seen.trees.map((id) => trees.fetch(id)),
      ]);
    },
    begin: async (edit) => {
      const isSaving = firstValueFrom(edits.saves$);
      void edits.play(edit);
      await isSaving;
      // it looks at the queue before it is stored
      for (let turn = 0; turn < 4; turn++) await work.readAll();
    },
    isOnline: injector.get(SyncService).online,
    tryAgain: () => replay.tryAgain(),
  };
  Object.assign(window, { chaos });
}, failStart);
