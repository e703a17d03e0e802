/*
 * Builds the list of actions for a client and opens it as a menu. The entries are made anew for
 * each opening, so what is hidden follows from the connection, the client's id and their projects
 * at that moment. Forms for new records are opened with the client's id in the query as
 * `client_id`.
 */
import { inject, Service } from '@angular/core';
import { Router } from '@angular/router';
import { isTemporaryId } from '../../core/records';
import type { MenuItem } from '../../core/ui/menu-actions';
import { ConfigService } from '../../company/config.service';
import type { ClientModel } from '../../company/models/client.model';
import { ClientMenuService } from '../client-menu.service';
import { ProjectDialogsService } from '../projects/project-dialogs.service';

/** The menu of a client whose profile is open. */
@Service()
export class ProfileMenuService {
  private readonly config = inject(ConfigService);
  private readonly dialogs = inject(ProjectDialogsService);
  private readonly menus = inject(ClientMenuService);
  private readonly router = inject(Router);

  open(client: ClientModel): void {
    this.config.openMenu(this.entries(client), client.name);
  }

  /** Opens the form with the client's own fields. */
  edit({ _id }: ClientModel): void {
    void this.router.navigate(['/estimator/client/create'], {
      queryParams: { client_id: _id },
      state: { isAfterClient: true }, // the form leads back here, and not to a second profile
    });
  }

  private entries(client: ClientModel): MenuItem[] {
    const { _id, leads = [] } = client;
    const isOffline = !this.config.online();
    // The id is bound when the menu is built, but the navigation starts only on a tap.
    const to = (name: MenuItem['name'], path: string, hidden = false): MenuItem => ({
      name,
      hidden,
      click: () => this.router.navigate([path], { queryParams: { client_id: _id } }),
    });
    // This screen takes the client's id in its path and not in the query, so its entry can't be
    // made with `to`.
    const trees = `/estimator/tree_inventory/${_id}`;
    // A payment needs a connection and at least one project with an estimate. Offline, client 7
    // keeps `addLead` but loses `addPayment` and `addTask`; a client with a temporary id loses
    // `addLead` as well.
    return [
      {
        name: 'addPayment',
        hidden: isOffline || !leads.some(({ estimate }) => estimate),
        click: () => this.dialogs.openPaymentModal({ clientId: _id }),
      },
      to('addLead', '/estimator/lead/create', isOffline && isTemporaryId(_id)),
      to('addEstimate', '/estimator/fill/estimate'),
      to('addWorkorder', '/estimator/fill/workorder'),
      to('addInvoice', '/estimator/fill/invoice'),
      this.menus.sendEmail(client),
      to('addTask', '/estimator/task/create', isOffline),
      {
        name: 'treeInventory',
        hidden: isTemporaryId(_id),
        click: () => this.router.navigate([trees]),
      },
      { name: 'edit', click: () => this.edit(client) },
    ];
  }
}
