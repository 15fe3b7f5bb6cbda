/*
 * Checks which bots are expected to answer a draft, depending on its mentions and on who is in the
 * room.
 */
import { expect, it } from 'vitest';
import { makeRoom } from '../testing/makeRoom';
import { findAnsweringBots } from './findAnsweringBots';

const question = [
  { id: 'a', seqNo: 1, authorKind: 'person', authorId: 'me', text: '@owl plan the trip' },
  {
    id: 'b',
    seqNo: 2,
    authorKind: 'bot',
    authorId: 'owl',
    text: 'For how many days?',
    turnState: 'done',
  },
];

it.each([
  ['Shall we meet?', {}, []],
  ['@owl shall we meet?', {}, ['@owl']],
  ['@guest shall we meet?', { messages: question }, []],
  ['Three', { messages: question }, []],
  ['Shall we meet?', { people: [{ id: 'me', name: 'Ann Lee', isMe: true }] }, null],
  ['@owl shall we meet?', { bots: [] }, null],
])('finds the bots that will answer “%s” in a room with %o', (draft, record, handles) => {
  expect(findAnsweringBots(makeRoom(record), draft)).toEqual(handles);
});
