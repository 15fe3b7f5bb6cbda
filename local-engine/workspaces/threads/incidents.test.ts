/*
 * Checks how failures become messages in one thread of the main bot. Most tests cause a failure
 * through the HTTP API of a fresh engine and read the report back through the same API, while the
 * last one calls `reportIncident` and `settleIncidents` directly. A test model server supplies the
 * replies once `useModel` has selected it for the main bot. Time moves through the engine's clock,
 * so a test can pass the daily limit without waiting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../../context';
import { TestModel } from '../../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import type { Run } from '../routines/routines';
import { reportIncident, settleIncidents } from './incidents';

const HOUR = 3600_000;

let tolva: TestEngine;
let model: TestModel;
let instanceId: string;
beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  // The model server must be running by now, because its URL goes into the request.
  const server = { displayName: 'My server', url: model.url };
  const path = '/api/instances/openai-compat';
  instanceId = (await tolva.call<{ instanceId: string }>('POST', path, server)).body.instanceId;
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

interface Told {
  id: string;
  tasks: { threadId: string; title: string }[];
}
const bots = async () => (await tolva.call<{ bots: Told[] }>('GET', '/api/bots')).body.bots;
/**
 * Matches the start of either title in `TITLES`. Without such a thread the list is empty, so a
 * test can expect `[]` when nothing was reported.
 */
const threads = async () =>
  ((await bots())[0]?.tasks ?? []).filter(({ title }) => /^(Problems|Проблемы) /.test(title));
/** The reports of the main bot, by thread. */
const readReports = async () => {
  const messages = (await threads()).map(({ threadId }) => tolva.messages(threadId));
  return (await Promise.all(messages)).map((thread) => thread.map(({ text }) => text));
};

const useModel = async () => {
  const modelSelection = { instanceId, model: 'small' };
  await tolva.call('PATCH', `/api/bots/${(await tolva.mainBot()).id}`, { modelSelection });
};

/**
 * The routine belongs to the second bot, while its report is expected from the first. The returned
 * function starts a run and waits until that run has failed, so the report can be read afterwards.
 */
async function plan(name: string, prompt: string): Promise<() => Promise<void>> {
  const schedule = { type: 'cron', expression: '0 3 * * *', timeZone: 'UTC' };
  const botId = (await bots())[1]?.id;
  const fields = { name, prompt, botId, enabled: true, schedule };
  const { body } = await tolva.call<{ routine: { id: string } }>('POST', '/api/routines', fields);
  return async () => {
    const path = `/api/routines/${body.routine.id}/run`;
    const { id } = (await tolva.call<{ run: Run }>('POST', path, {})).body.run;
    const runs = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;
    await expect
      .poll(async () => (await runs()).find((run) => run.id === id)?.status)
      .toBe('failed');
  };
}

test('reports failures in one thread of the main bot, each at most once a day', async () => {
  const [runFailingRoutine, runOtherFailingRoutine] = [
    await plan('Digest', 'fail'),
    await plan('Backup', 'fail'),
  ];
  await runFailingRoutine();
  // The same cause within 24 hours adds no message, so three runs leave two reports.
  await runFailingRoutine();
  await runOtherFailingRoutine();
  expect(await readReports()).toEqual([
    [
      expect.stringMatching(/^\*\*Digest\*\* has failed \(Mira, .+\): .+“Automations”\.$/s),
      expect.stringMatching(/^\*\*Backup\*\* has failed/),
    ],
  ]);
  // Leaves the 24 hours in which `findReport` finds the earlier reports, and passes 03:00 UTC,
  // when both routines are due. New reports can therefore appear without starting a run by hand.
  tolva.engine.clock.advance(25 * HOUR);
  await expect.poll(async () => (await readReports())[0]?.length).toBeGreaterThan(2);
});

test('reports failures in the language last used, also after a restart', async () => {
  await plan('Сводка', 'сбой');
  await tolva.call('GET', '/api/bots', undefined, { 'accept-language': 'ru' });
  const { folder } = tolva;
  await tolva.stop();
  tolva = await TestEngine.start({ dataFolder: folder });
  // One hour before the run is due. A run that is only a little late would not count as missed.
  const { clock } = tolva.engine;
  // The remainder is the time since midnight UTC. At 10:00 the clock advances 50 - 10 = 40 hours,
  // to 02:00 two days later, so the 03:00 run of the day between is long overdue.
  clock.advance(50 * HOUR - (clock.now() % (24 * HOUR)));
  await expect
    .poll(() => tolva.engine.db.first("SELECT title FROM threads WHERE title LIKE 'Пробл%'"))
    .toBeDefined();
  const [thread] = await threads();
  expect((await tolva.messages(thread?.threadId))[0]?.text).toMatch(
    /^\*\*Сводка\*\*: запуск пропущен/,
  );
});

test.each([
  ['rejects its key', { status: 401 }, /^\*\*My server\*\* cannot answer .* accept the key/],
  ['has no credit left', { status: 402 }, /no credit left/],
])('reports a model that %s, but not a temporary error', async (_, reply, words) => {
  await useModel();
  const trouble = { status: 500 };
  // The first question must meet only the 500 replies, because no report may exist after it. The
  // last two replies repeat one lasting error, which must still give a single report.
  model.replies = [trouble, trouble, trouble, reply, reply];
  await tolva.ask('Hi');
  expect(await readReports()).toEqual([]);
  await tolva.ask('Hi again');
  await tolva.ask('And again');
  expect(await readReports()).toEqual([[expect.stringMatching(words)]]);
});

test('reports a reached spending cap only once', async () => {
  await useModel();
  await tolva.call('PUT', '/api/usage/caps', {
    stops: 'everything',
    server: { monthlyTokens: 100 },
    bots: {},
  });
  model.replies = [{ text: 'Hello!' }];
  for (const text of ['Hi', 'Hi again', 'And again']) await tolva.ask(text);
  const text =
    /^All of Tolva has used up its 100 tokens for this month\. Nothing new will start until \w+ 1 /;
  expect(await readReports()).toEqual([[expect.stringMatching(text)]]);
});

test('a solved problem changes its report, and the last one archives the thread', async () => {
  const w = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const values = { maker: 'Claude' };
  for (const cause of ['import:a', 'import:b', 'disk']) {
    reportIncident(w, { cause, text: 'Chats from {maker} are missing.', values });
  }
  // The prefix settles both import causes but not `disk`, which keeps the thread open. `{maker}`
  // is filled from the values stored with each report.
  settleIncidents(w, 'import:', 'Chats from {maker} are here.');
  const [solved, open] = ['Chats from Claude are here.', 'Chats from Claude are missing.'];
  expect(await readReports()).toEqual([[solved, solved, open]]);
  // No incident is left and the user has written nothing here, so the thread is archived and no
  // longer listed.
  settleIncidents(w, 'disk', 'Solved.');
  expect(await threads()).toEqual([]);
});
