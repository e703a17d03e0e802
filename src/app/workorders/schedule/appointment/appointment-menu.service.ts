import { inject, Service } from '@angular/core';
import { shownContact } from '../../../clients/client-card/shown-contact';
import { ModalService } from '../../../core/modal/modal.service';
import type { MenuItem } from '../../../core/ui/menu-actions';
import { ConfigService } from '../../../company/config.service';
import type { ScheduleEventModel } from '../../../company/models/schedule.model';
import type { WorkorderModel } from '../../../company/models/workorder.model';
import { WorkorderService } from '../../workorder.service';
import { visitMail } from './visit-mail';

/** The menu of a booked event. */
@Service()
export class AppointmentMenuService {
  private readonly config = inject(ConfigService);
  private readonly modal = inject(ModalService);
  private readonly workorders = inject(WorkorderService);

  /**
   * Opens the menu of an event. `workorder` is missing if it was deleted; then the event can only be deleted. `save`
   * brings the user's changes to the server, which fills in messages and PDFs, and resolves to the saved event.
   */
  eventMenu(
    event: ScheduleEventModel,
    workorder: WorkorderModel | undefined,
    save: () => Promise<ScheduleEventModel | undefined>,
    remove: () => unknown,
  ): void {
    const { _id: id, workorder: own } = event;
    const isOffline = !this.config.online();
    const leadId = (workorder ?? own)?.lead?._id;
    const items: MenuItem[] = [
      {
        name: 'workorderProfile',
        hidden: !own || !leadId,
        click: () => this.workorders.navigateToProfile(own!._id, leadId),
      },
      {
        name: 'workorderPDF',
        hidden: !own || isOffline,
        click: async () => (await save()) && this.workorders.showPdf(own!._id, id!),
      },
      {
        name: 'sendEmail',
        hidden: !workorder || isOffline,
        click: async () => {
          const saved = await save();
          if (saved) this.sendEmail(saved, workorder!);
        },
      },
      { name: 'delete', click: remove },
    ];
    this.config.openMenu(items, (workorder?.client ?? event.client)?.name, (workorder ?? own)?.no);
  }

  private sendEmail(event: ScheduleEventModel, workorder: WorkorderModel): void {
    const { client, lead, estimate } = workorder;
    const contact = shownContact(client, lead?.projectContact, lead?.projectContactId);
    const { email, phone } = contact ?? {};
    const [date, startTime] = (event.startDate ?? '').split(' ');
    this.modal.show({
      component: 'email',
      class: '_w-a',
      ...visitMail(estimate?._id, workorder._id),
      mail: {
        entityType: 'workorder',
        entityId: event._id!,
        jobId: event._id!,
        workorderId: workorder._id,
        // these lead back here when the e-mail can't be delivered
        teamId: event.teamId,
        date,
        startTime,
        clientId: client?._id,
        leadId: lead?._id,
        leadAddress: lead?.address,
        emails: email ? [email] : [],
        phones: phone ? [phone] : [],
      },
    });
  }
}
