/*
 * Checks the defaults, the alternative field names and the rejected values of the room
 * normalizers. `toMatchObject` ignores extra properties of objects but compares the length of
 * lists, so a list expectation also proves that invalid items were dropped.
 */
import { expect, it } from 'vitest';
import { normalizeRoom, normalizeRoomMessage } from './room';

it('fills in defaults for a room with only an ID', () => {
  // The numeric ID has to come out as text.
  expect(normalizeRoom({ room_id: 7 })).toMatchObject({
    id: '7',
    title: 'Project',
    kind: 'project_group',
    runtime: 'cloud',
    budget: { capUsd: null, usedUsd: 0, paused: false, exhausted: false },
    messages: [],
    activeTurn: null,
    concierge: null,
    unreadCount: 0,
  });
  expect(normalizeRoom({ title: 'x' })).toBeNull();
});

it('reads the alternative field names of a room', () => {
  const room = normalizeRoom({
    id: 'r',
    room_kind: 'client_portal',
    budget_state: { cap_usd: '20', used_usd: 16, state: 'exhausted' },
    bots: [
      { botId: 'b', name: 'Night Owl', payerKind: 'bot_owner' },
      { id: 'c', handle: 'owl' },
    ],
    invites: [{ inviteId: 'i', inviteUrl: '/g/abc', ttl: '1h' }, { id: 'without a link' }],
    active_turn: { turn_id: 't', status: 'awaiting_c9' },
  });
  // The second bot gets its "@" added, and the first has its handle derived from its name. The
  // budget is exhausted because `state` says so, although 16 of 20 are used.
  expect(room).toMatchObject({
    kind: 'client_room',
    budget: { capUsd: 20, usedUsd: 16, exhausted: true },
    bots: [{ handle: '@night owl', name: 'Night Owl', payer: 'bot_owner' }, { handle: '@owl' }],
    activeTurn: { turnId: 't', state: 'awaiting_owner' },
  });
  // The invite without a link is gone, and the unknown lifetime "1h" became "7d".
  expect(room?.invites).toMatchObject([{ id: 'i', ttl: '7d' }]);
});

it('drops a decision without an approval, and unknown states', () => {
  // "toString" exists on every ordinary object, so a plain property lookup would find a function
  // instead of no state.
  const message = { id: 'm', authorKind: 'human', decision: { amountUsd: 5 }, status: 'toString' };
  expect(normalizeRoomMessage(message)).toMatchObject({
    authorKind: 'person',
    decision: null,
    turnState: null,
  });
  expect(normalizeRoomMessage({ text: 'no id' })).toBeNull();
});
