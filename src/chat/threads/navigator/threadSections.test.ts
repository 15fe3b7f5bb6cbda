/*
 * Checks groupThreads with one thread at a time: each case groups a single thread and compares the
 * names of the filled sections with the expected ones. Together the cases fix which condition wins
 * when several hold, and the one-day limit between recent and quiet.
 */
import { expect, it } from 'vitest';
import type { Thread } from '../../../engine/records/types';
import { makeThread } from '../../../shell/engineState/testEngine';
import { groupThreads } from './threadSections';

const hour = 3_600_000;
const now = 100 * hour;
const folders = new Set(['travel']);
/**
 * This age equals the limit of 86,400,000 ms, and only a greater age is quiet, so the thread is
 * still recent. One more millisecond, as in the next value, makes it quiet.
 */
const fresh = { updatedAt: now - 24 * hour };
const old = { updatedAt: now - 24 * hour - 1 };

it.each<[string, Partial<Thread>, string[]]>([
  [
    'a pinned thread, even if it is busy or waiting',
    { ...fresh, pinned: true, waiting: true, busy: true },
    ['pinned'],
  ],
  ['a pinned automation', { ...old, pinned: true, automation: true }, ['automations']],
  ['a busy thread that waits for the user', { ...old, waiting: true, busy: true }, ['waiting']],
  ['a busy thread', { ...old, busy: true }, ['working']],
  ['a thread used within the last day', fresh, ['recent']],
  ['a thread used longer ago', old, ['quiet']],
  ['a new thread that was never used', { createdAt: now }, ['recent']],
  ['a recent thread in a folder', { ...fresh, projectId: 'travel' }, []],
  ['an old thread in a folder', { ...old, projectId: 'travel' }, ['quiet']],
  ['a recent thread in a deleted folder', { ...fresh, projectId: 'gone' }, ['recent']],
])('puts a thread into the right section: %s', (_, values, expected) => {
  const sections = groupThreads([makeThread('t', values)], folders, now);
  // No section may be filled at all: a recent thread in an existing folder is left out, so its
  // case expects an empty list.
  const found = Object.entries(sections).filter(([, threads]) => threads.length > 0);
  expect(found.map(([name]) => name)).toEqual(expected);
});
