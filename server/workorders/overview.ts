/** The printed overview for a crew: its people, machines and work, with a page for each day. */
import { addDays, longDay } from '../core/clock.ts';
import { type Domain, existing, type Reader } from '../core/domain.ts';
import { idOf } from '../core/fields.ts';
import { pdfReply, readerOfDocument } from '../estimates/documents.ts';
import { lookOf } from '../estimates/documents.papers.ts';
import { flatLines } from '../estimates/lines.rows.ts';
import type { PdfBlock, PdfPart } from '../media/pdf.ts';
import { plainText } from '../messaging/mail.ts';
import { company, defaultBrand } from '../company/company.ts';
import type { ScheduleEvent } from './records.ts';
import { teamRow } from './schedule.rows.ts';
import { type StoredTeam, teams } from './tables.ts';

/**
 * The crew comes from the id in the path. The look is that of the company's default brand, as the
 * pages of a crew can concern several clients.
 */
export const overviewDomain: Domain = {
  routes(app, { store }) {
    app.get('/schedule/workorder_overview/:team', (c) => {
      const reader = readerOfDocument(store, c);
      const team = existing(store.get(teams, idOf(c.req.param('team'))), 'crew');
      const brand = defaultBrand(company(store));
      return pdfReply(c, lookOf(store, { brand }), pagesOf(reader, team));
    });
  },
};

/**
 * Makes a page for each day from the first to the last, both included: a crew that is out from the
 * 3rd to the 5th gets three pages. Days are text that starts with the year, so `<=` compares them
 * by date.
 */
function pagesOf(reader: Reader, team: StoredTeam): PdfPart[] {
  const pages: PdfPart[] = [];
  for (let day = team.firstDay; day <= team.lastDay; day = addDays(day, 1)) {
    // Read anew for each day, because teamRow returns only the events of the day that it is given.
    // People, machines and the note are the same on each page.
    const { crew, team_leader, items, tools, team_note, events } = teamRow(reader, team, day);
    // A row without a value is dropped, so a crew without a leader or tools doesn't get a bare
    // label.
    const rows = [
      ['Crew', crew.crew_full_name],
      ['Leader', team_leader?.full_name],
      ['People and machines', items.map(({ name }) => name).join(', ')],
      ['Tools', tools.map(({ eq_name }) => eq_name).join(', ')],
    ].flatMap(([label = '', value]): PdfBlock[] => (value ? [[label, value]] : []));
    pages.push({
      title: longDay(day),
      blocks: [
        ...rows,
        ...(team_note ? [plainText(team_note)] : []),
        ...(events.length ? events.map(eventBlock) : ['No work is planned for this day.']),
      ],
    });
  }
  return pages;
}

/**
 * Once the work order is deleted, client and work order are both null. The block then still shows
 * the time, with a fixed text in place of the client.
 */
function eventBlock(event: ScheduleEvent): PdfBlock {
  const { workorder, client, schedule_event_service: work } = event;
  const place = workorder && `${workorder.workorder_no}, ${workorder.address}, ${workorder.city}`;
  // An entry with `items` contains other lines, so it is skipped and only the single lines are
  // named.
  const details = [
    place,
    flatLines(work)
      .filter(({ items }) => !items)
      .map(({ service_name }) => service_name)
      .join(', '),
    plainText(workorder?.estimate_crew_notes ?? ''),
  ];
  // Empty details are dropped before joining, so a missing place or note leaves no blank line.
  return [
    event.event_time_interval_string,
    client?.name ?? 'Deleted work order',
    details.filter(Boolean).join('\n'),
  ];
}
