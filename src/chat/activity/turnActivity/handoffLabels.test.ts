/*
 * Checks the texts shown for handoffs: the state label, the split of a result into preview and
 * rest, and the plain first line of a reply.
 */
import { expect, it } from 'vitest';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { firstLinePreview, handoffStateLabel, roomResultPreview } from './handoffLabels';

it('shows what a task is waiting for', () => {
  const waiting = { id: 'h', state: 'waiting' } as const;
  // Without `waitingOn` the task is taken to wait for the user.
  expect(handoffStateLabel(waiting)).toBe('Waiting for you');
  expect(handoffStateLabel({ ...waiting, waitingOn: { kind: 'bot' } })).toBe(
    'Waiting for teammate',
  );
  expect(handoffStateLabel({ id: 'h', state: 'failed', why: 'no key' })).toBe('Failed: no key');
});

it.each([
  ['one line', { preview: 'one line' }],
  [' first \n\n second ', { preview: 'first', more: 'second' }],
  ['x'.repeat(200), { preview: `${'x'.repeat(139)}…`, more: 'x'.repeat(200) }],
  [' ', null],
])('previews the result %j', (output, preview) => {
  // Any other phase would give null for every output.
  const roomRequest = { id: 'r', phase: 'result' } as const;
  const message = makeMessage('m', 1, { roomRequest, tool: { name: '', output } });
  // The long line is cut to 139 characters plus the ellipsis, 140 in all, and `more` then repeats
  // the full output.
  expect(roomResultPreview(message)).toEqual(preview);
});

it('previews a reply without its formatting', () => {
  // The blank first line is skipped before the marks are removed.
  expect(firstLinePreview('\n## The **old** `orchard`\nmore')).toBe('The old orchard');
});
