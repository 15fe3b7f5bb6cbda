/*
 * Checks, through the HTTP API of a fresh engine, how binding a bot to a place affects the
 * approval modes of the bot and its threads.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

interface Task {
  threadId: string;
  approvalMode?: string;
  surface?: string;
}
interface Listed {
  id: string;
  approvalMode?: string;
  tasks: Task[];
}

test('choosing "Ask" for a bot resets all its threads, choosing a computer keeps its rights', async () => {
  const { id, threadId } = await tolva.mainBot();
  // No computer is named here, only the path id `auto`, so this exercises the mode and the rights
  // alone.
  const bind = (place: object) =>
    tolva.call('POST', '/api/computers/auto/binding', { botId: id, ...place });
  const readComputer = async () => {
    const { bots } = (await tolva.call<{ bots: Listed[] }>('GET', '/api/bots')).body;
    const bot = bots.find((one) => one.id === id);
    const thread = bot?.tasks.find((task) => task.threadId === threadId);
    return [bot?.approvalMode, thread?.approvalMode, thread?.surface];
  };
  await tolva.call('PATCH', `/api/bots/${id}`, { approvalMode: 'auto' });
  await tolva.call('PATCH', `/api/bots/${id}/tasks/${threadId}`, { approvalMode: 'full' });
  await tolva.call('PATCH', `/api/bots/${id}/tasks/${threadId}`, { surface: 'browser' });

  // Even full access leaves both approval modes alone as long as `applyToAllThreads` is missing.
  await bind({ mode: 'chat_only', accessLevel: 'full_access' });
  expect(await readComputer()).toEqual(['auto', 'full', 'browser']);
  // The thread loses its own mode, hence `undefined`, while its `surface` survives the reset.
  await bind({ mode: 'chat_only', accessLevel: 'ask', applyToAllThreads: true });
  expect(await readComputer()).toEqual(['ask', undefined, 'browser']);
});
