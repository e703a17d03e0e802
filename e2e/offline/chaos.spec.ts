/**
 * Two users make random edits on one device, with and without network, while all goes wrong that can. `npm run chaos` is the long
 * run. CHAOS_SEED repeats a run's edits and mishaps; only the machine's timing differs.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { setTimeout as sleep } from 'node:timers/promises';
import type { BrowserContext, Page } from '@playwright/test';
import { acceptedChanges } from './chaos/accepted.ts';
import { Colleague } from './chaos/colleague.ts';
import { Dice } from './chaos/dice.ts';
import type { Chaos, Edit, Shown } from './chaos/edits.ts';
import { StoryOffice } from './chaos/office.ts';
import { type Passage, Road, userOf } from './chaos/road.ts';
import { type ClientState, expectedOrder, Story } from './chaos/story.ts';
import {
  expect,
  expectSignedIn,
  signIn,
  signOut,
  submitSignIn,
  test as base,
} from '../fixtures.ts';
import { serveApp } from '../web-server.ts';

declare const chaos: Chaos;

const isLong = process.env.npm_lifecycle_event === 'chaos';
const ROUNDS = Number(process.env.CHAOS_ROUNDS) || (isLong ? 40 : 4);
const EDITS_A_ROUND = 10;
const ONLINE_EDITS_A_ROUND = 6;
/** States of the connection while the user edits and the device says that it is online, one for each of five rounds. */
const LINES = ['swallows', 'alive', 'resets', 'alive', 'alive'] as const;
/** What interrupts the replay at some point, one for each of four rounds. */
const BLOWS = ['kill', 'other user', 'flight mode', 'kill, with a second tab'] as const;

const test = base.extend<object, { road: Road }>({
  road: [
    async ({ server }, use) => {
      const road = new Road(server.port);
      await use(road);
      road.close();
    },
    { scope: 'worker' },
  ],
  companyPort: [async ({ road }, use) => use(await road.open()), { scope: 'worker' }],
  appUrl: [
    // eslint-disable-next-line no-empty-pattern -- Playwright reads from it what a fixture needs
    async ({}, use) => {
      if (!existsSync('dist-chaos/index.html')) throw new Error('Run `npm run build:chaos` first');
      const app = await serveApp('dist-chaos');
      await use(app.url);
      app.close();
    },
    { scope: 'worker' },
  ],
});

test.use({
  actionTimeout: 30_000,
  // nobody clocks in whose company can't know where
  geolocation: { latitude: 44.6, longitude: -79.4 },
  permissions: ['geolocation'],
});

async function openApp(context: BrowserContext, page?: Page): Promise<Page> {
  const tab = page ?? (await context.newPage());
  await tab.goto('/profile');
  await tab.waitForFunction(() => 'chaos' in globalThis);
  return tab;
}

async function setOnline(page: Page, isOnline: boolean): Promise<void> {
  await page.context().setOffline(!isOnline);
  await page.waitForFunction((wanted) => chaos.isOnline() === wanted, isOnline);
}

async function signInAgain(page: Page, story: Story): Promise<void> {
  await expect(page.getByLabel('Username')).not.toBeEmpty(); // the form has remembered the last one
  await submitSignIn(page, story.username);
  await expectSignedIn(page);
  await openApp(page.context(), page);
  await look(page, story);
}

/** Has the user look at their records, as a sign-out has emptied the cache. */
async function look(page: Page, { seen }: Story): Promise<void> {
  await page.evaluate((seen) => chaos.look(seen), seen);
}

/** Finds the uploads that the server has taken, with the id of the file that each has brought. */
function uploadsIn(passages: Passage[]) {
  return passages
    .filter(({ path, reply }) => path.endsWith('upload') && reply.includes('"filepath"'))
    .map((passage) => ({ ...passage, uuid: /file\((.*?)\)/.exec(passage.body)![1] }));
}

/** Sorts the records, whose order may change by refusals, unlike that of one record's changes. */
const sorted = (clients: ClientState[]): unknown =>
  JSON.parse(JSON.stringify(clients), (_, value) =>
    Array.isArray(value) ? value.sort((a, b) => keyOf(a).localeCompare(keyOf(b))) : value,
  );
const keyOf = (item: string | Record<string, string>) =>
  typeof item === 'string' ? item : (item.content ?? item.text ?? item.name ?? '');

test('nothing that is made on a bad network is lost, doubled, reordered or sent under another name', async ({
  context,
  company,
  road,
  page: firstPage,
}) => {
  test.setTimeout((ROUNDS + 4) * 60_000);
  // the short run is always the same: when it fails, the last change has done that
  const seed = Number(process.env.CHAOS_SEED) || (isLong ? Math.ceil(Math.random() * 1e9) : 1);
  console.log(`CHAOS_SEED=${seed}`);
  const dice = new Dice(seed);
  const stories = ['olivia.hart', 'marcus.lind'].map(
    (name) => new Story(name, new Dice(dice.below(1e9))),
  );
  const crashes: string[] = [];
  context.on('weberror', (error) => crashes.push(error.error().message));

  const tags = new Map<number, string>();
  for (const story of stories) {
    const office = await new StoryOffice(company.port, story.username).signIn();
    tags.set(userOf(office.token), story.tag);
    for (let known = 0; known < 3; known++)
      await story.addKnownClient((...texts) => office.addClient(...texts));
    await story.addTrees((client, trees) => office.addTrees(client, trees));
    await story.addSites(() => office.addSites(12));
    await story.addCrews(
      (note) => office.addCrew(note),
      (crew) => office.addJob(crew),
    );
  }

  let [story, other] = stories as [Story, Story];
  const desk = await new StoryOffice(company.port, 'olivia.hart').signIn();
  const colleague = new Colleague(desk, new Dice(dice.below(1e9)));
  // while the user has a record open, and only then: no app could save what changes between its reading and its saving
  await context.exposeFunction('meanwhile', async (picture?: string) => {
    if (!road.isQuiet) return;
    await (picture ? colleague.drawOn(picture) : colleague.work(story.shared));
  });
  await context.exposeFunction('elsewhere', async (client: number, lead: number) => {
    if (road.isQuiet) await colleague.workOnDraft(client, lead);
  });
  await context.exposeFunction('discarded', () => stories.flatMap((it) => it.discarded));
  for (const it of stories) it.signed = colleague.signed;
  const questions: string[] = [];
  await context.exposeFunction('asked', (question: string) => questions.push(question));
  await signIn(firstPage, story.username);
  let page = await openApp(context, firstPage);
  await look(page, story);
  const fields = await page.evaluate(() => chaos.fields);
  for (const it of stories) it.fields = fields;
  road.passages.length = 0;

  /** All edits so far. `after`: how many requests had reached the server by then. */
  const edits: { after: number; edit: Edit; shown?: Shown }[] = [];
  // for whoever has to find out why it failed
  const keepRecord = async () => {
    // a page that has crashed tells nothing any more
    const device = await page.evaluate(() => ({ ...localStorage })).catch(String);
    const record = JSON.stringify(
      { seed, crashes, edits, passages: road.passages, device },
      null,
      1,
    );
    writeFileSync(test.info().outputPath('record.json'), record);
  };
  const play = async (edit: Edit) => {
    const isOfFile = edit.do === 'drawOn' || edit.do === 'deleteFile';
    const sent = isOfFile ? edit : 'removed' in edit ? edit.removed : undefined;
    if (sent) {
      const upload = uploadsIn(road.passages).findLast(({ uuid }) => uuid === sent.file.uuid);
      sent.path = upload && JSON.parse(upload.reply).data[0].filepath;
    }
    const after = road.passages.length;
    const shown = await page
      .evaluate((next) => chaos.play(next), edit)
      .catch(async (error) => {
        edits.push({ after, edit });
        await keepRecord();
        throw error;
      });
    edits.push({ after, edit, shown });
    story.take(edit, shown);
  };

  /** Makes an edit with network. While a small change hangs, the user goes on. */
  const playOnline = async (edit: Edit) => {
    if (edit.do !== 'renameClient' && edit.do !== 'assignLead') return play(edit);
    edits.push({ after: road.passages.length, edit });
    await page.evaluate((next) => chaos.begin(next), edit);
    await sleep(dice.below(200));
  };

  const first = dice.below(BLOWS.length);
  for (let round = 0; round < ROUNDS; round++) {
    const blow = BLOWS[(first + round) % BLOWS.length]!;
    const secondTab = blow === 'kill, with a second tab' ? await openApp(context) : undefined;
    // or else the device has what the edits have left there
    if (dice.percent(50)) await look(page, story);
    await setOnline(page, false);
    road.mayRefuse = true;
    for (let edit = 0; edit < EDITS_A_ROUND; edit++) await play(story.next());
    if (round % 3 === 1) {
      await company.expireTokens();
      await desk.signIn();
    }

    // the request at which the blow falls stands still until it has fallen
    let pointsLeft = 1 + dice.below(isLong ? 70 : 30);
    const [reached, fallen] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    road.dice = new Dice(dice.below(1e9));
    road.onTheWay = async () => {
      if (--pointsLeft) return;
      reached.resolve();
      await fallen.promise;
    };
    await setOnline(page, true);
    // an impatient user, so that the test doesn't wait out the pauses between replays
    const impatience = async () => {
      for (let tries = 0; tries < 8 && pointsLeft > 0; tries++)
        await Promise.race([page.evaluate(() => chaos.goOn()), sleep(2200)]);
    };
    await Promise.race([reached.promise, impatience().catch(() => undefined)]);
    pointsLeft = -1;

    if (blow === 'flight mode') await setOnline(page, false);
    else if (blow === 'other user') await signOut(page);
    else await page.close();
    fallen.resolve();
    if (blow === 'other user') {
      [story, other] = [other, story];
      await signInAgain(page, story);
    } else if (blow !== 'flight mode') page = secondTab ?? (await openApp(context));
    await setOnline(page, true);
    await sleep(dice.below(300));

    road.isEditing = true;
    road.mayRefuse = false;
    road.line = LINES[round % LINES.length]!;
    for (let edit = 0; edit < ONLINE_EDITS_A_ROUND; edit++) await playOnline(story.next(true));
    if (dice.percent(30)) {
      await page.close();
      page = await openApp(context);
    }
    await sleep(dice.below(2000));
    road.line = 'alive';
    road.isEditing = false;
  }

  // calm at last: the app has to finish by itself, and to say what no server will ever take
  road.dice = undefined;
  await road.emptied();
  const goOn = () =>
    page
      .evaluate(() => chaos.goOn())
      .catch(async (error) => {
        await keepRecord();
        throw error;
      });
  for (const next of [other, story]) {
    await signOut(page);
    await signInAgain(page, next);
    story = next;
    await goOn();
    for (const project of next.drafted) await play(next.save(project));
    const sign = page.locator('#usWaiting');
    await goOn();
    const end = next.hopeless
      ? expect(sign).toHaveText(`Not saved ${next.hopeless}`, { timeout: 90_000 })
      : expect(sign).toBeHidden();
    await end.finally(keepRecord);
  }
  console.log(
    `edits, and those that were not possible: ${stories.map((it) => JSON.stringify(it.tries)).join('; ')}; requests: ${JSON.stringify(road.mishaps)}`,
  );

  const office = await new StoryOffice(company.port, 'olivia.hart').signIn();
  await desk.signIn();
  const { written, found } = await colleague.results();
  console.log(`a colleague's changes: ${colleague.changes}; questions: ${questions.length}`);
  // nobody is asked about anything but the colleague's jobs, signatures and drawings
  expect(questions.filter((question) => !/:30|signed|drawn on/.test(question))).toEqual([]);
  const asked = questions.filter((question) => question.includes('drawn on')).length;
  expect(asked, 'questions before a picture with a new drawing is deleted').toBeGreaterThanOrEqual(
    colleague.drawings,
  );
  expect(found, 'what a colleague has changed').toEqual(written);
  const accepted = acceptedChanges(road.passages, tags);
  for (const [record, changes] of stories.flatMap((it) => Object.entries(it.changes))) {
    const came = accepted.filter((stamp) => stamp.startsWith(`${record} #`));
    expect(came, `the order of ${record}`).toEqual(expectedOrder(changes, came));
  }
  for (const { tag, expected, crews, values, trees } of stories) {
    const byNumber = (one: { tree: string }, other: { tree: string }) =>
      one.tree.localeCompare(other.tree);
    expect((await office.trees(trees.client)).sort(byNumber)).toEqual(trees.states.sort(byNumber));
    expect(await office.crews(tag)).toMatchObject(crews);
    expect(sorted(await office.clients(tag))).toEqual(sorted(expected));
    expect(await office.records(tag)).toMatchObject(values);
  }
  // each form that belongs to no job is reported once, and each incident and repair with its own photos
  const marks = new Set<unknown>();
  const taken = road.passages.flatMap(({ path, body, reply }) => {
    if (!/formio\/submission|safety\/incident|create_repair/.test(path)) return [];
    const sent = JSON.parse(Buffer.from(body, 'latin1').toString());
    if (!JSON.parse(reply).status || marks.has(sent.request_mark)) return [];
    marks.add(sent.request_mark);
    const { repair_description: description, tmp_files: uploads } = sent;
    return [uploads ? { description, uploads } : sent];
  });
  const came = taken.filter(({ uploads }) => uploads);
  const reported = taken.filter(({ submission_id }) => submission_id);
  const texts = await Promise.all(reported.map((ref) => office.submission(ref)));
  const mails = (await company.outbox()).filter(({ subject }) =>
    /^(Near Miss|Repair)/.test(subject),
  );
  expect(mails).toHaveLength(came.length);
  for (const { tag, username, sites, forms, reports, isClockedIn } of stories) {
    const leader = await new StoryOffice(company.port, username).signIn();
    expect(await leader.isClockedIn()).toBe(isClockedIn);
    expect(await leader.sites(sites.jobs)).toEqual(sites.states);
    expect(texts.filter((text) => text.startsWith(tag)).sort()).toEqual(forms.sort());
    const own = came.filter(({ description }) => description.startsWith(tag));
    const read = own.map(async ({ description, uploads }) => ({
      text: description,
      photos: await Promise.all(uploads.map((path: string) => office.content(path))),
    }));
    const byText = (one: { text: string }, other: { text: string }) =>
      one.text.localeCompare(other.text);
    expect((await Promise.all(read)).sort(byText)).toEqual(reports.sort(byText));
  }
  const misdirected = road.passages.filter(({ user, body }) =>
    stories.some(({ tag }) => body.includes(tag) && tags.get(user) !== tag),
  );
  expect([misdirected, road.leaks]).toEqual([[], []]);
  // the development server would forgive a second upload; a company's needn't
  const uploaded = uploadsIn(road.passages)
    .filter(
      ({ path, mishap }) =>
        !/preupload|safety|repairs/.test(path) && mishap !== 'connection broken',
    )
    .map(({ uuid }) => uuid);
  expect(uploaded.filter((uuid, place) => uploaded.indexOf(uuid) !== place)).toEqual([]);
  expect(crashes).toEqual([]);
});
