/*
 * Checks which tasks of a job appear as exchanges, how they are named and sorted, and from which
 * message the work of a thread is counted.
 */
import { describe, expect, it } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { jobGraphExchanges } from './exchanges';
import { job, node, root } from './testJobs';
import { lastUserMessageAt } from './useDelegationJobs';

describe('the exchanges between bots', () => {
  // Writes each exchange as "asker > helper: state". "Teammate" is the name used when the asker is
  // not among the nodes.
  const read = (...args: Parameters<typeof job>) =>
    jobGraphExchanges(job(...args), 'Teammate').map(
      ({ asker, helper, state }) => `${asker?.name} > ${helper.name}: ${state}`,
    );

  it('leave out groups and tasks that a bot gave to itself', () => {
    // The last node has the same bot as the root, so that bot would be its own helper.
    const nodes = [root, node('group', { groupId: 'g' }), node('own', { botId: 'root' })];
    expect(read(nodes)).toEqual([]);
    expect(read([node('a')])).toEqual(['Teammate > a: working']);
  });

  it('list open work first, and the newest before older work', () => {
    const nodes = [
      root,
      node('done', { status: 'completed', createdAt: 9 }),
      node('old', { status: 'resume', createdAt: 2 }),
      node('asks', { status: 'completed', createdAt: 3 }),
      node('gone', { status: 'cancelled', createdAt: 8 }),
    ];
    // Being listed in the second argument makes the completed "asks" open again. Open work comes
    // as 3 before 2, then closed work as 9 before 8.
    expect(read(nodes, ['asks'])).toEqual([
      'Tolva > asks: needs-you',
      'Tolva > old: waiting',
      'Tolva > done: done',
      'Tolva > gone: failed',
    ]);
  });

  it('start at the last message that the user wrote in the thread', () => {
    const messages = [
      makeMessage('q', 5, { role: 'user' }),
      makeMessage('r', 6, { role: 'user', roomRequest: { id: 'r', phase: 'request' } }),
      makeMessage('optimistic-1', 7, { role: 'user' }),
      makeMessage('a', 8),
    ];
    // Later messages do not count: a room request, one with an "optimistic-" id, and one made
    // without the user role.
    expect(lastUserMessageAt(messages)).toBe(5);
  });
});
