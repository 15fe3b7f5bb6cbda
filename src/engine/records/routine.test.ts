/*
 * Checks the normalizers of routines, their runs and computer rows. Most expectations use
 * `toStrictEqual`, which also fails on extra keys and on keys set to undefined, so optional fields
 * without a value have to be absent.
 */
import { expect, it } from 'vitest';
import { normalizeComputerRow, normalizeComputerRows } from './computerRow';
import { normalizeRoutine, normalizeRoutineRun } from './routine';

it('reads a routine and keeps its prompt unchanged', () => {
  const prompt = 'Check:\n    - composio.dev  ';
  // Values of the wrong type are not converted: the text '5' gives no next run, and the number 1
  // does not enable the routine.
  expect(normalizeRoutine({ id: 'r', prompt, nextRunAt: '5', enabled: 1 })).toStrictEqual({
    id: 'r',
    name: 'Automation',
    prompt,
    botId: '',
    enabled: false,
    schedule: {},
    nextRunAt: null,
    updatedAt: 0,
  });
  expect(normalizeRoutine({ name: 'No id' })).toBeNull();
});

it('reads a run that has not started', () => {
  // `createdAt` stands in for the missing `scheduledFor`, and the blank error is left out.
  expect(normalizeRoutineRun({ id: 'x', routineId: 'r', createdAt: 7, error: ' ' })).toStrictEqual({
    id: 'x',
    routineId: 'r',
    routineName: 'Automation',
    status: 'queued',
    scheduledFor: 7,
  });
  expect(normalizeRoutineRun({ id: 'x' })).toBeNull();
});

it.each<[string, object, boolean]>([
  ['an own server that is asleep', { kind: 'vps', state: 'asleep' }, true],
  ['an unknown kind', { kind: 'moon' }, false],
  ['an unknown state', { state: 'sleeping' }, false],
  ['a missing bot ID', { botId: '' }, false],
])('validates a computer row: %s', (_case, fields, counts) => {
  // Each case overrides one or two fields of a valid row, so a rejection can be traced to them.
  const row = normalizeComputerRow({ botId: 'b', kind: 'auto', state: 'ready', ...fields });
  expect(row !== null).toBe(counts);
});

it('reads the computer rows of all bots with the time of the engine', () => {
  const row = { botId: 'b', kind: 'auto', autoKind: 'auto', state: 'none' };
  // The empty row is dropped, and `autoKind` does not reach the result.
  expect(normalizeComputerRows({ now: 5, rows: [row, {}] })).toStrictEqual({
    now: 5,
    rows: [
      { botId: 'b', kind: 'auto', computerId: null, name: null, state: 'none', stateAt: null },
    ],
  });
});
