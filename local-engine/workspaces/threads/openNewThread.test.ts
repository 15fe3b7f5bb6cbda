/*
 * Checks through the HTTP API when a request for a new chat returns an existing thread and when it
 * creates one, by comparing the returned thread ids.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../../testEngine';

let tolva: TestEngine;
let path = '';
beforeEach(async () => {
  tolva = await TestEngine.start();
  path = `/api/bots/${(await tolva.mainBot()).id}/tasks`;
});
afterEach(() => tolva.remove());

async function open(title: string): Promise<string> {
  const { body } = await tolva.call<{ task: { threadId: string } }>('POST', path, { title });
  return body.task.threadId;
}

test('opening a new chat reuses an empty one, in either language', async () => {
  const first = await open('New thread');
  // Reuse also renames the thread, so the next request finds it under the title 'New chat'.
  expect(await open('New chat')).toBe(first);
  expect(await open('Новый диалог')).toBe(first);
  // A custom title always opens a new thread.
  expect(await open('Taxes')).not.toBe(first);
});

test('opening a new chat does not reuse one with messages or changed settings', async () => {
  const written = await open('New thread');
  await tolva.send('Hello', { threadId: written });
  const set = await open('New thread');
  // A stored setting means that the thread's record is no longer `{}`, so `findEmptyThread` skips
  // it.
  await tolva.call('PATCH', `${path}/${set}`, { approvalMode: 'ask' });
  const third = await open('New thread');
  expect(new Set([written, set, third]).size).toBe(3);
});
