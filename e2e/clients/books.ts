import type { Page } from '@playwright/test';
import type { Estimate } from '../../server/estimates/records.ts';
import { Office } from '../office.ts';

/** Reads and changes a project's money on the company's server, without the app. */
export class Books {
  private readonly office: Office;
  private readonly project: number;

  private constructor(office: Office, project: number) {
    this.office = office;
    this.project = project;
  }

  static async open(port: number, project: number): Promise<Books> {
    return new Books(await new Office(port, 'marcus.lind').signIn(), project);
  }

  /** Reads the amounts that came in for each record, oldest first, and what is due on each invoice. */
  async read(): Promise<{ paid: [record: number, amount: number][]; due: Record<number, number> }> {
    const { payment_projects, invoices } = await this.estimate();
    return {
      paid: (payment_projects ?? []).map((it) => [it.invoice_id ?? it.estimate_id, it.amount]),
      due: Object.fromEntries((invoices ?? []).map(({ id, total_due }) => [id, total_due])),
    };
  }

  /** Reads the names and addresses of the files that came with payments. */
  async receipts(): Promise<[name: string, address: string][]> {
    const { payment_projects } = await this.estimate();
    return (payment_projects ?? []).flatMap(({ payment: { file, file_path } }) =>
      file ? [[file.name, file_path]] : [],
    );
  }

  /** Makes an invoice over all lines that have none yet. */
  async addInvoice(): Promise<void> {
    const { estimates_service, workorder } = await this.estimate();
    const items = estimates_service.filter(({ invoice_id }) => !invoice_id).map(({ id }) => id);
    const workorder_id = workorder!.id;
    await this.office.ask('/workorder/create_invoice', { items, workorder_id, discount: 0 });
  }

  /** Makes a new project over 113.00 with tax, up to its invoice. */
  async sell(client_id: number): Promise<void> {
    const estimates_service = [{ service_id: 101, service_price: 100 }];
    await this.office.ask('/invoices/create_force', { client_id, estimates_service });
  }

  /** Pays for an invoice in cash, as a colleague would take it. */
  async pay(invoice_id: number, amount: number): Promise<void> {
    const { client_id, estimate_id } = await this.estimate();
    const projects = [{ estimate_id, invoice_id, amount, type: 'invoice' }];
    const payment = {
      client_id,
      amount,
      payment_method_int: 1,
      projects: JSON.stringify(projects),
    };
    await this.office.ask('/projects/process-payment', payment);
  }

  addCard(client: number, card: 'credit' | 'debit' | 'declining'): Promise<unknown> {
    const address = `/creditcards/get_card_form/${client}?authorization=${this.office.token}`;
    return this.office.ask(address, { card });
  }

  private async estimate(): Promise<Estimate> {
    const project = await this.office.ask<{ estimate: Estimate }>(
      `/project/details/${this.project}`,
    );
    return project.estimate;
  }
}

/** Lets the server take the next payment, but loses its answer. Gives the marks of all payments from now on. */
export async function loseAnswer(page: Page, port: number): Promise<(string | undefined)[]> {
  const marks: (string | undefined)[] = [];
  const path = '/projects/process-payment';
  page.on('request', (request) => {
    if (request.method() !== 'POST' || !request.url().endsWith(path)) return;
    marks.push(/"request_mark"\s+(\S+)/.exec(request.postData() ?? '')?.[1]);
  });
  await page.route(
    `**${path}`,
    async (route) => {
      await route.fetch({ url: `http://127.0.0.1:${port}/app${path}` });
      await route.abort();
    },
    { times: 1 },
  );
  return marks;
}
