/*
 * Checks how a thread's own computer, model provider and approval grant relate to those of its
 * bot. The computer and provider cases test the fallback from thread to bot, and the table tests
 * when a grant covers thread t.
 */
import { expect, it } from 'vitest';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import type { Bot, ComputerRow, Thread } from '../../../engine/records/types';
import { approvalGrantApplies } from '../session/approvalRules';
import { findComputerStatus, instanceOfSelection } from './surfaceRules';

it('finds the computer of the thread, else that of its bot', () => {
  const rows = [
    { botId: 'a', threadId: 't1', name: 'thread' },
    { botId: 'a', name: 'bot' },
    { botId: 'b', threadId: 't2', name: 'other bot' },
  ] as ComputerRow[];
  // Thread t2 belongs to bot b, so asking for it under bot a gives the row of bot a itself. Bot b
  // has only a row for a thread, so asking without a thread finds nothing.
  const names = [
    findComputerStatus(rows, 'a', 't1'),
    findComputerStatus(rows, 'a', 't2'),
    findComputerStatus(rows, 'a'),
    findComputerStatus(rows, 'b'),
  ].map((row) => row?.name);
  expect(names).toEqual(['thread', 'bot', 'bot', undefined]);
});

it('finds the provider of the thread’s model, else of the bot’s', () => {
  const instances = [{ instanceId: 'x' }, { instanceId: 'y' }] as ProviderInstance[];
  const bot = { modelSelection: { instanceId: 'x', model: 'm' } } as Bot;
  const task = { modelSelection: { instanceId: 'y', model: 'm' } } as Thread;
  expect(instanceOfSelection(bot, task, instances)?.instanceId).toBe('y');
  expect(instanceOfSelection(bot, {} as Thread, instances)?.instanceId).toBe('x');
  expect(instanceOfSelection({} as Bot, undefined, instances)).toBeUndefined();
});

it.each([
  [null, false],
  [{}, true],
  [{ threadId: 'other' }, true],
  [{ threadOnly: true }, true],
  [{ threadOnly: true, threadId: 't' }, true],
  [{ threadOnly: true, threadId: 'other' }, false],
] as const)('the approval grant %j applies to thread t: %s', (approvalGrant, holds) => {
  // A grant is refused only if it is null, or if threadOnly is set and it names a different
  // thread. With threadOnly but no threadId it still applies.
  expect(approvalGrantApplies({ approvalGrant } as Bot, 't')).toBe(holds);
});
