/** The app as it is released, with a way for the test to use it as its screens do. */
import { bootstrapApplication } from '@angular/platform-browser';
import { TranslateService } from '@ngx-translate/core';
import { ClientService } from '../../../../src/app/clients/client.service';
import { TaskService } from '../../../../src/app/estimatorhome/task/task.service';
import {
  clientFields,
  leadFields,
  placeFields,
} from '../../../../src/app/company/models/saved-fields';
import { EventsService } from '../../../../src/app/fieldwork/events.service';
import { LeadService } from '../../../../src/app/leads/lead.service';
import { MergeService } from '../../../../src/app/offline/merge/merge.service';
import { ReplayService } from '../../../../src/app/offline/replay/replay.service';
import { SyncService } from '../../../../src/app/offline/sync.service';
import type { Entry } from '../../../../src/app/offline/queue/waiting-work';
import { WaitingWorkService } from '../../../../src/app/offline/queue/waiting-work.service';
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
  const merge = injector.get(MergeService);
  /** A question that no user should be asked, as the users change other things than the colleague. */
  let needless = '';
  // whoever has decided something does so again when they hear of a colleague's decision
  merge.whatCounts = async (rows, isDecision) => {
    const { asked } = globalThis as { asked?: (question: string) => Promise<void> };
    const question = rows.map(({ name, theirs }) => `${name} ${theirs}`).join('; ');
    if (!isDecision) needless = `A needless question: ${JSON.stringify(rows)}`;
    await asked?.(isDecision ? question : needless);
    return isDecision ? {} : undefined;
  };
  /** Why a save is refused whose draft has been changed on another device. The user then looks at both, and saves them. */
  const draftJoined = () => injector.get(TranslateService).instant('a.draftJoined');
  let goingOn: Promise<void> | undefined;
  const goOn = async () => {
    for (;;) {
      if (needless) throw new Error(needless);
      await replay.tryAgain();
      const asking = replay.refused().filter(({ note }) => note.isClash);
      const drafted = replay.refused().filter(({ note }) => note.refusal === draftJoined());
      if (!asking.length && !drafted.length) return;
      for (const entry of asking) await replay.settleClash(entry);
      for (const { path, body } of drafted) await edits.saveAgain(path, body);
    }
  };
  const namesOf = (fields: Record<string, readonly unknown[]>) =>
    Object.fromEntries(
      Object.entries(fields).flatMap(([field, [, name]]) => (name ? [[field, String(name)]] : [])),
    );
  const chaos: Chaos = {
    fields: {
      lead: {
        ...namesOf({ ...leadFields, ...placeFields }),
        ...{ refferedComment: 'lead_reffered_other', servicesId: 'services' },
      },
      client: { ...namesOf(clientFields), tax: 'client_tax_name' },
    },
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
      // other edits that are still under way are stored meanwhile, too
      const says = ({ path, body }: Entry) =>
        edit.do === 'renameClient'
          ? JSON.stringify(body).includes(edit.name)
          : edit.do === 'assignLead' &&
            /assign_lead|create/.test(path) &&
            body.lead_estimator === edit.estimator;
      const marks = async () =>
        (await work.readAll()).entries.filter(says).map(({ note }) => note.mark);
      const before = await marks();
      let isOver = false;
      void edits.play(edit).finally(() => (isOver = true));
      // what was changed in a waiting creation has a mark of its own, too
      const isStored = async () => (await marks()).some((mark) => !before.includes(mark));
      while (!isOver && !(await isStored())) await new Promise((done) => setTimeout(done, 5));
    },
    isOnline: injector.get(SyncService).online,
    tryAgain: () => replay.tryAgain(),
    goOn: () => (goingOn ??= goOn().finally(() => (goingOn = undefined))),
  };
  Object.assign(window, { chaos });
}, failStart);
