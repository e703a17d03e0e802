/*
 * Offers two ways to make edits: a small form for one client with a lead, and an object on
 * `window` for tests. Both end in `play` of the same service. The object also lets a test open
 * clients, wait for storage, ask about the network and start another try.
 */
import { Component, inject } from '@angular/core';
import { ClientService } from '../app/clients/client.service';
import { ReplayService } from '../app/offline/replay/replay.service';
import { SyncService } from '../app/offline/sync.service';
import { WaitingWorkService } from '../app/offline/waiting-work.service';
import type { OfflineBench } from './offline-edit.model';
import { OfflineEditsService } from './offline-edits.service';

/** To try by hand: flight mode, a lead made, the tab closed, network back. Tests make their edits by `window.bench`. */
@Component({
  selector: 'bench-offline',
  template: `<div class="scroll-box">
    <form class="pad form" (submit)="$event.preventDefault(); add(name, work)">
      <label class="form-label">
        <span>Client</span>
        <input #name class="input" required />
      </label>
      <label class="form-label">
        <span>What is to be done</span>
        <input #work class="input" required />
      </label>
      <button class="btn">Create lead</button>
    </form>
  </div>`,
})
export default class OfflineScreen {
  private readonly edits = inject(OfflineEditsService);

  constructor() {
    const clients = inject(ClientService);
    const sync = inject(SyncService);
    const replay = inject(ReplayService);
    const work = inject(WaitingWorkService);
    const bench: OfflineBench = {
      play: (edit) => this.edits.play(edit),
      // Fetches all at once and drops the results; if one fetch fails, the whole call rejects.
      open: async (ids) => void (await Promise.all(ids.map((id) => clients.fetch(id)))),
      // The reads run one after another and what they return is dropped: only the time they take
      // counts.
      stored: async () => {
        // a change of a client or a lead looks at the queue before it is stored
        for (let turn = 0; turn < 4; turn++) await work.readAll();
      },
      isOnline: sync.online,
      tryAgain: () => replay.tryAgain(),
    };
    // There is no `bench` on the window until this page has been constructed.
    Object.assign(window, { bench });
  }

  protected async add(name: HTMLInputElement, work: HTMLInputElement): Promise<void> {
    const lead = { client: Date.now(), lead: Date.now(), name: name.value, text: work.value };
    // Comes after the texts were copied into `lead`; reset earlier, they would be lost.
    name.form?.reset();
    await this.edits.play({ do: 'addClient', ...lead, files: [] });
  }
}
