/*
 * Checks which messages stay visible when a question has several versions. The sample thread forks
 * at its root, and the cases pick different leaves in it, including ones that lead nowhere or in a
 * circle.
 */
import { expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../testEngine';
import { latestBranchLeaf, visibleBranchMessages } from './branches';

/**
 * Without the third argument the field stays absent, which differs from null: null marks a first
 * message that can have versions.
 */
const ask = (id: string, at: number, parentId?: string | null): Message =>
  makeMessage(id, at, { role: 'user', ...(parentId !== undefined && { parentId }) });
const answer = (id: string, at: number, parentId: string) => makeMessage(id, at, { parentId });

/**
 * q1 and q1b share the parent null, so they are two versions. The note has no parent and therefore
 * appears in both branches.
 */
const twoVersions = [
  ask('q1', 1, null),
  answer('a1', 2, 'q1'),
  ask('q1b', 3, null),
  answer('a1b', 4, 'q1b'),
  makeMessage('note', 5),
  ask('q2b', 6, 'a1b'),
];
const ids = (messages: Message[]) => messages.map((message) => message.id).join(' ');

it.each([
  ['the first version of a question', 'q1', 'q1 a1 note'],
  ['the second version, including later messages', 'q1b', 'q1b a1b note q2b'],
  ['a selected message that is not loaded', 'unknown', ids(twoVersions)],
  ['no selected message', null, ids(twoVersions)],
])('shows the right messages for %s', (_, leaf, expected) => {
  // Choosing q1b continues through a1b to q2b, the newest reply, so later messages are shown too.
  expect(ids(visibleBranchMessages(twoVersions, leaf))).toBe(expected);
});

it('shows all messages when no question has two versions', () => {
  const plain = [ask('q1', 1), answer('a1', 2, 'q1'), answer('a2', 3, 'q1'), ask('q2', 4)];
  // Two answers to q1 do not count as versions, as only user messages do, so the same array comes
  // back.
  expect(visibleBranchMessages(plain, 'a1')).toBe(plain);
});

it('finds the newest answer of a branch, and handles circular parents', () => {
  const circle = [answer('a', 1, 'b'), answer('b', 2, 'a')];
  // From a the walk reaches b, whose next message is a again, so it stops at b.
  expect(latestBranchLeaf(circle, 'a')).toBe('b');
  expect(visibleBranchMessages([...twoVersions, ...circle], 'a').length).toBeGreaterThan(0);
  // Both replies have the same time, and the later one in the list wins.
  expect(latestBranchLeaf([answer('x', 1, 'q'), answer('y', 1, 'q')], 'q')).toBe('y');
});
