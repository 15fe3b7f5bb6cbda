/*
 * Tests the thread routes, the inbox and the export through HTTP against one real engine. The
 * tests share that engine and its main bot, so threads, secrets and the moved clock of one test
 * are still there for the next. Where a test needs a clean history it makes its own thread, and
 * after each message it waits until the bot is idle before it checks anything.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { type ReceivedFrame, TestEngine } from '../testEngine';
import { changeThread } from '../workspaces/threads/threads';

let tolva: TestEngine;
beforeAll(async () => {
  tolva = await TestEngine.start();
});
afterAll(() => tolva.remove());

interface Page {
  threads: { title: string }[];
  nextBefore: string | null;
  total: number;
}

test('finds threads by part of their title in any letter case, page by page', async () => {
  const path = `/api/bots/${(await tolva.mainBot()).id}`;
  // The order of creation matters: the newest match is expected first, so the title in capitals
  // comes before the one in small letters. The Cyrillic letters show that ignoring case is not
  // limited to ASCII.
  for (const title of ['Лиссабон летом', '100 % cotton', 'Ещё раз ЛИССАБОН', 'Porto']) {
    await tolva.call('POST', `${path}/tasks`, { title });
  }
  const find = async (query: string) => {
    const { body } = await tolva.call<Page>('GET', `${path}/threads?${query}`);
    return { ...body, titles: body.threads.map(({ title }) => title) };
  };
  // With a limit of 1, one of two matches is shown, yet the total counts both.
  const first = await find(`q=${encodeURIComponent('лиссабон')}&limit=1`);
  expect(first).toMatchObject({ titles: ['Ещё раз ЛИССАБОН'], total: 2, hasMore: true });
  // nextBefore is the ID of the last thread shown, so this page starts after it and holds the one
  // remaining match.
  const rest = await find(`q=${encodeURIComponent('лиссабон')}&before=${first.nextBefore}`);
  expect(rest).toMatchObject({ titles: ['Лиссабон летом'], total: 2, hasMore: false });
  // The percent sign has to arrive as plain text, through the URL and through the search.
  expect((await find(`q=${encodeURIComponent('0 %')}`)).titles).toEqual(['100 % cotton']);
});

test('inbox and export show the title of a question, and the export masks secrets', async () => {
  const { id: bot, threadId } = await tolva.mainBot();
  // The secret must exist before the message is sent, because the export is expected to mask its
  // value.
  await tolva.call('POST', '/api/vault/secrets', { name: 'Door', value: 'walrus-77', bots: [bot] });
  const file = await tolva.call<{ path: string }>('POST', '/api/files?name=plan.txt', 'a plan');
  await tolva.send(
    `The code is walrus-77\n\n<attached-file path="${file.body.path}" name="plan.txt" />`,
  );
  await tolva.waitUntilIdle();
  const { card } = await tolva.ask('question');
  const inbox = await tolva.call<{ rows: { title: string }[] }>('GET', '/api/inbox');
  // The question asked last is the first row of the inbox.
  expect(inbox.body.rows[0]?.title).toBe(card?.title);
  const answer = { requestId: card?.requestId, behavior: 'answer', message: 'Saturday' };
  // Answers the card, so that the export has both a question and a reply to show.
  await tolva.call('POST', `/api/threads/${threadId}/respond`, answer);
  await tolva.waitUntilIdle();

  const { body } = await tolva.call('GET', `/api/tolva-export/thread/${threadId}?days=all`);
  expect(body).toContain(`**${card?.title}** Saturday`);
  // The value of the secret has become dots, and the tag of the attachment a line with the name of
  // the file. Its path must not appear.
  expect(body).toMatch(/The code is •••\n\n📎 plan\.txt\n/);
  expect(body).not.toContain('attached-file');
});

test('an export of a period without messages is refused, and not an empty file', async () => {
  const { id } = await tolva.mainBot();
  // A thread of its own keeps messages from other tests out of the export.
  const made = await tolva.call<{ task: { threadId: string } }>(
    'POST',
    `/api/bots/${id}/tasks`,
    {},
  );
  const { threadId } = made.body.task;
  await tolva.send('Where is the key?', { threadId });
  await tolva.waitUntilIdle(threadId);
  const exportDays = (days: string) =>
    tolva.call('GET', `/api/tolva-export/thread/${threadId}?days=${days}`);
  // After three days the message is too old for a period of 1 day, but still inside 7 days.
  tolva.engine.clock.advance(3 * 24 * 3600_000);
  expect(await exportDays('1')).toMatchObject({ status: 409, body: { code: 'no_messages' } });
  for (const days of ['7', 'all'])
    expect((await exportDays(days)).body).toContain('Where is the key?');
});

test('an export names nobody as the author of the prompt of a run', async () => {
  const { id: botId } = await tolva.mainBot();
  const fields = {
    name: 'News',
    prompt: 'hello',
    schedule: { type: 'daily', time: '08:00' },
    botId,
  };
  const { body } = await tolva.call<{ routine: { id: string } }>('POST', '/api/routines', fields);
  type Started = { run: { threadId: string } };
  const path = `/api/routines/${body.routine.id}/run`;
  // A run gets its own thread, whose ID comes with the answer.
  const { threadId } = (await tolva.call<Started>('POST', path, {})).body.run;
  await tolva.waitUntilIdle(threadId);
  const exported = await tolva.call('GET', `/api/tolva-export/thread/${threadId}?days=all`);
  // The prompt was sent by the routine, so its heading says "Automation". A heading "You" would
  // credit a person with it.
  expect(exported.body).toContain('## Automation ·');
  expect(exported.body).not.toContain('## You ·');
});

test('every thread but the main one can be renamed, and archived when its bot is idle', async () => {
  const { id, threadId: main } = await tolva.mainBot();
  const path = `/api/bots/${id}`;
  type Made = { task: { threadId: string } };
  const made = await tolva.call<Made>('POST', `${path}/tasks`, { title: 'Letters' });
  const { threadId } = made.body.task;
  // Gives the error code if there is one and the HTTP status otherwise, so one short comparison
  // covers success and refusal.
  const change = async (chat: string, fields: object) => {
    const { status, body } = await tolva.call('PATCH', `${path}/tasks/${chat}`, fields);
    return body.code ?? status;
  };
  const readThread = async () => {
    const { body } = await tolva.call<{ thread: object & { title?: string } }>(
      'GET',
      `${path}/threads/${threadId}`,
    );
    // An open thread lacks the property archivedAt altogether, so its presence is what counts, not
    // its value.
    return [body.thread.title, 'archivedAt' in body.thread];
  };
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  // A placeholder until the script of the turn runs and puts the resolve function of its promise
  // here.
  let answer = (_: { text: string }) => {};
  // This turn stays busy until the test calls answer, which gives a stable moment to try changes
  // on a busy thread.
  w.turns.start(w, id, threadId, () => new Promise((resolve) => (answer = resolve)));
  // Renaming works while the bot is busy, and the spaces around the title are removed.
  expect(await change(threadId, { title: ' Taxes ' })).toBe(200);
  // One request with an allowed and a refused change must have no effect at all: the next line
  // still finds the title "Taxes".
  expect(await change(threadId, { title: 'Other', archived: true })).toBe('thread_busy');
  expect(await readThread()).toEqual(['Taxes', false]);

  answer({ text: 'Done' });
  await tolva.waitUntilIdle(threadId);
  // Marks the thread as imported, to show that such a thread can be archived too.
  changeThread(w, threadId, { importedFrom: 'Claude' });
  expect(await change(threadId, { archived: true })).toBe(200);
  expect(await readThread()).toEqual(['Taxes', true]);
  expect(await change(main, { archived: true })).toBe('main_thread');
  expect(await change(main, { title: 'Other' })).toBe('main_thread');
});

test('a changed thread sends the complete thread list to the pages, the newest first', async () => {
  const { id } = await tolva.mainBot();
  // Opened before the first change, so that no event is missed.
  const stream = await tolva.stream();
  const listed = async () => {
    type Told = { id: string; tasks: { title: string }[] };
    const { bots } = (await tolva.call<{ bots: Told[] }>('GET', '/api/bots')).body;
    return bots.find((bot) => bot.id === id)?.tasks.map(({ title }) => title);
  };
  for (const title of ['Boats', 'Trains']) {
    await tolva.call('POST', `/api/bots/${id}/tasks`, { title });
    // Other events may arrive in between, so the test picks the first bot event that contains the
    // new title.
    const isTitleEvent = ({ kind, bot }: ReceivedFrame) =>
      kind === 'bot' && JSON.stringify(bot).includes(title);
    const { bot, tasksPartial } = await stream.next(isTitleEvent);
    const titles = (bot as { tasks: { title: string }[] }).tasks.map((task) => task.title);
    // The new thread leads the list, and tasksPartial being false tells pages that they may
    // replace their whole list.
    expect([titles[0], tasksPartial]).toEqual([title, false]);
    // The pushed list must equal the fetched one, or pages would differ depending on how they got
    // it.
    expect(titles).toEqual(await listed());
  }
  stream.close();
});
