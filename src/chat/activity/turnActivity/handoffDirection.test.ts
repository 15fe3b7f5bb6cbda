/*
 * Checks how a message is classified as a sent handoff, a reply or neither, using message fields
 * and, failing those, the tool's name.
 */
import { expect, it } from 'vitest';
import type { Message } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { handoffDirection } from './handoffDirection';

const threadRef = { botId: 'b', threadId: 't', title: 'Flats' };
const comm = { groupId: 'g', withBotId: 'b', withName: 'Nora' };
const handoff = { id: 'h', state: 'working' } as const;

// A result phase outweighs the handoff beside it. "Sent tomorrow" begins with "sent to", but the
// letter after it rules out a match, while the colon in "Передано: Нора" is allowed. A handoff
// without a thread or `comm` has no partner and gives null.
it.each<[Partial<Message>, 'sent' | 'replied' | null]>([
  [{ threadRef, handoff }, 'sent'],
  [{ threadRef, roomRequest: { id: 'r', phase: 'request' } }, 'sent'],
  [{ threadRef, handoff, roomRequest: { id: 'r', phase: 'result' } }, 'replied'],
  [{ comm, tool: { name: 'Sent directly to Nora' } }, 'sent'],
  [{ comm, tool: { name: 'Передано: Нора' } }, 'sent'],
  [{ comm, tool: { name: 'Sent tomorrow' } }, null],
  [{ comm }, null],
  [{ handoff }, null],
  [{ threadRef, handoff, kind: 'digest' }, null],
])('recognizes the direction of %j: %s', (values, direction) => {
  expect(handoffDirection(makeMessage('m', 1, values))).toBe(direction);
});
