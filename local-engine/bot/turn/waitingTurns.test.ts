/*
 * Checks what becomes of webhook runs and chat messages when the engine restarts while some are
 * running and others queue. Before each test a fresh engine is limited to one running turn, so
 * whatever is sent second has to wait behind the first. The model is not restarted with the
 * engine, so its list of requests spans a whole test and shows what was asked again, what was
 * asked once and in which order.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { NotesService } from '../../integrations/connectors/testing/notesService';
import { TestModel } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';
import type { Run } from '../../workspaces/routines/routines';

let tolva: TestEngine;
let model: TestModel;

beforeEach(async () => {
  [tolva, model] = await Promise.all([TestEngine.start(), TestModel.start()]);
  await tolva.connectModel(model, 'large');
  await tolva.call('PATCH', '/api/tolva-limits', { maxRunningTurns: 1 });
  tolva = await tolva.restart();
});
afterEach(() => Promise.all([tolva.remove(), model.stop()]));

const listRuns = async () => (await tolva.call<{ runs: Run[] }>('GET', '/api/routines')).body.runs;
/**
 * Gives one entry for each streamed request. A request whose last message holds neither text still
 * counts, as undefined, so an unexpected request breaks the comparisons below.
 */
const questions = () =>
  model.requests
    .filter(({ stream }) => stream)
    .map(({ messages }) => /Event \d|Anything new\?/.exec(JSON.stringify(messages.at(-1)))?.[0]);

/**
 * Never settles: a reply or tool call that waits for it hangs for the rest of the test.
 */
const silence = new Promise<void>(() => {});

/**
 * Name and prompt are the same text, so a run in the list can be matched with the request that the
 * model got for it.
 */
async function sendEvent(name: string): Promise<void> {
  const { id: botId } = await tolva.mainBot();
  const body = { name, prompt: name, botId, enabled: true };
  const { webhook } = (await tolva.call<{ webhook: object }>('POST', '/api/webhooks', body)).body;
  await tolva.call('POST', `/api/webhooks/${(webhook as { id: string }).id}/test`, {});
}

test('after a restart, what had not begun starts once and in order', async () => {
  // This reply carries text, so Event 1 counts as begun: after the restart it is reported as
  // failed and not asked again, while the work queued behind it still runs.
  model.replies = [{ text: 'One mo', isSilent: true }];
  await sendEvent('Event 1');
  await expect.poll(questions).toEqual(['Event 1']);
  await sendEvent('Event 2');
  await tolva.send('Anything new?');
  await sendEvent('Event 3');

  model.createReply = () => ({ text: 'All done.' });
  tolva = await tolva.restart();
  await expect
    .poll(async () => (await listRuns()).map(({ routineName, status }) => [routineName, status]))
    .toEqual([
      ['Event 3', 'completed'],
      ['Event 2', 'completed'],
      ['Event 1', 'failed'],
    ]);
  // With everything finished, one more restart must add nothing: the four questions below stay at
  // one each, in the order of sending.
  tolva = await tolva.restart();
  const messages = await tolva.waitUntilIdle();
  expect(messages.slice(-2).map(({ text }) => text)).toEqual(['Anything new?', 'All done.']);
  expect(questions()).toEqual(['Event 1', 'Event 2', 'Anything new?', 'Event 3']);
});

test('runs whose bot has done nothing yet start again after each of several restarts', async () => {
  model.createReply = () => ({ after: silence });
  await sendEvent('Event 1');
  await sendEvent('Event 2');
  await expect.poll(questions).toEqual(['Event 1']);
  tolva = await tolva.restart();
  await expect.poll(questions).toEqual(['Event 1', 'Event 1']);
  tolva = await tolva.restart();
  await expect.poll(questions).toEqual(['Event 1', 'Event 1', 'Event 1']);

  model.createReply = () => ({ text: 'All done.' });
  tolva = await tolva.restart();
  await expect.poll(listRuns).toMatchObject([{ status: 'completed' }, { status: 'completed' }]);
  // The first three entries are the asks that hung. After them Event 1 is asked a last time and
  // Event 2 for the first time.
  expect(questions().slice(3)).toEqual(['Event 1', 'Event 2']);
  for (const { threadId } of await listRuns()) {
    const texts = (await tolva.messages(threadId)).map(({ text }) => text);
    // Exactly two messages: the attempts that were cut off have left neither a second prompt nor
    // half an answer in the thread.
    expect(texts).toEqual([expect.stringMatching(/^Event \d/), 'All done.']);
  }
});

test.each([
  ['is changing', silence],
  ['has changed', undefined],
])('a run whose bot %s something is reported, and not started again', async (_, isSlow) => {
  const service = await NotesService.start();
  await tolva.call('POST', '/api/mcp/servers', { name: 'notes', type: 'http', url: service.url });
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  const { id } = await tolva.mainBot();
  await tolva.call('PATCH', `/api/bots/${id}`, { approvalMode: 'auto' });
  service.notes.isSlow = isSlow;
  const note = { name: 'mcp__notes__add_note', arguments: '{"text":"Call Ann"}' };
  model.createReply = () => (model.requests.length === 1 ? { calls: [note] } : { after: silence });
  await sendEvent('Event 1');
  await expect.poll(() => service.callCount).toBe(1);
  // When the tool call returns, its result goes to the model in a second request, which then
  // hangs. When the call itself hangs, there is no second request to wait for.
  if (!isSlow) await expect.poll(questions).toHaveLength(2);

  tolva = await tolva.restart();
  await expect.poll(listRuns).toMatchObject([{ status: 'failed' }]);
  expect(questions()).toHaveLength(isSlow ? 1 : 2);
  expect(service.callCount).toBe(1);
  await service.stop();
});
