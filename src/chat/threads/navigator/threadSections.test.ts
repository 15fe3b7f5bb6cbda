import { expect, it } from 'vitest';
import type { Thread } from '../../../engine/records/types';
import { makeThread } from '../../../shell/engineState/testEngine';
import { groupThreads, mergeThreads } from './threadSections';

const hour = 3_600_000;
const now = 100 * hour;
const folders = new Set(['travel']);
const fresh = { updatedAt: now - 24 * hour };
const old = { updatedAt: now - 24 * hour - 1 };

it.each<[string, Partial<Thread>, string[]]>([
  ['pinned, whatever it does', { ...fresh, pinned: true, waiting: true, busy: true }, ['pinned']],
  ['pinned automation', { ...old, pinned: true, automation: true }, ['automations']],
  ['waiting while it works', { ...old, waiting: true, busy: true }, ['waiting']],
  ['working', { ...old, busy: true }, ['working']],
  ['touched a day ago', fresh, ['recent']],
  ['touched longer ago', old, ['quiet']],
  ['never touched since it began', { createdAt: now }, ['recent']],
  ['recent in a folder', { ...fresh, projectId: 'travel' }, []],
  ['quiet in a folder', { ...old, projectId: 'travel' }, ['quiet']],
  ['recent in a folder that is gone', { ...fresh, projectId: 'gone' }, ['recent']],
])('puts a thread into the right section: %s', (_, values, expected) => {
  const sections = groupThreads([makeThread('t', values)], folders, now);
  const found = Object.entries(sections).filter(([, threads]) => threads.length > 0);
  expect(found.map(([name]) => name)).toEqual(expected);
});

it('prefers live thread data to an older loaded page', () => {
  const told = [makeThread('a', { busy: true }), makeThread('b')];
  const loaded = [makeThread('c'), makeThread('a')];
  expect(mergeThreads(told, loaded).map(({ threadId, busy }) => [threadId, busy])).toEqual([
    ['a', true],
    ['b', false],
    ['c', false],
  ]);
});
