/*
 * Checks the helpers behind a shared room: budget states and amounts, permissions, labels,
 * mentions, and the choice of candidates and payers. Cases that need a room build one with
 * makeRoom, overriding just the fields that matter, and pass it straight to the function. The
 * cases set up no store or mock and share no state, so their order does not matter. The expected
 * texts are the English output of translate.
 */
import { expect, it } from 'vitest';
import { normalizeLease } from '../../engine/records/lease';
import { insertMention, mentionAtCursor, parseRoomMentions } from './mentions';
import { findCandidates, findPayers } from './roomCandidates';
import {
  botSpentText,
  canRemoveMember,
  canStopRoomTurn,
  formatRoomUsd,
  initials,
  isMyParticipant,
  roomBudgetState,
  roomHereText,
} from './roomRules';
import { makeRoom } from './testing/makeRoom';

// 39 of 50 is 0.78 and still ok, while 40 of 50 is exactly 0.8 and already low. A cap of 0 is
// exhausted, because 0 >= 0 is tested before the division 0 / 0 could give NaN. The last row has
// also used up its cap, but paused is tested first.
it.each([
  [{ capUsd: 50, usedUsd: 39 }, 'ok'],
  [{ capUsd: 50, usedUsd: 40 }, 'low'],
  [{ capUsd: 50, usedUsd: 50 }, 'exhausted'],
  [{ capUsd: 0, usedUsd: 0 }, 'exhausted'],
  [{ capUsd: null, usedUsd: 1000 }, 'ok'],
  [{ capUsd: 50, usedUsd: 1, exhausted: true }, 'exhausted'],
  [{ capUsd: 1, usedUsd: 1, paused: true }, 'paused'],
])('derives the budget state from %o', (budget, state) => {
  expect(roomBudgetState({ paused: false, exhausted: false, ...budget })).toBe(state);
});

// Without a cap, a known sum and the note are joined. With a cap, the note already contains the
// sum as a maximum, so the sum is not repeated in front of it.
it.each([
  [{ capUsd: null }, { spentUsd: 2 }, '$2'],
  [{ capUsd: null }, { spentUsd: null }, ''],
  [{ capUsd: null }, { spentUsd: null, hasUnpriced: true }, 'price unknown'],
  [{ capUsd: null }, { spentUsd: 2, hasUnpriced: true }, '$2 · price unknown'],
  [{ capUsd: 5 }, { spentUsd: 0.27, hasUnpriced: true }, '$0.27 at most'],
])('with the budget %o and the usage %o, shows what a bot has spent', (budget, spent, text) => {
  const room = makeRoom({ budget, bots: [{ id: 'owl', ...spent }] });
  expect(room.bots.map((bot) => botSpentText(bot, room.budget))).toEqual([text]);
});

// Only a trailing ".00" is cut: 5 becomes "5.00" and then "5", but "5.50" keeps its zero. Null
// means unknown and differs from 0.
it.each([
  [5, '$5'],
  [5.5, '$5.50'],
  [0.5, '$0.50'],
  [0, '$0'],
  [null, '—'],
])('formats %s dollars as %s', (usd, text) => {
  expect(formatRoomUsd(usd)).toBe(text);
});

it('lets the author of a question and admins stop a turn while it runs', () => {
  const turn = (state: string, byMe: boolean, isAdmin: boolean) =>
    canStopRoomTurn(makeRoom({ activeTurn: { turnId: 't', state, byMe }, isAdmin }));
  expect([turn('working', true, false), turn('queued', false, true)]).toEqual([true, true]);
  // A finished turn cannot be stopped even by its author who is also an admin, because the state
  // is tested before the rights.
  expect([turn('working', false, false), turn('done', true, true)]).toEqual([false, false]);
});

it('lets admins remove others except the owner, and members only their own bots', () => {
  const people = [
    { id: 'host', name: 'Ann', role: 'owner' },
    { id: 'me', name: 'Bea', role: 'admin', isMe: true },
    { id: 'cy', name: 'Cy' },
  ];
  const bots = [
    { id: 'owl', name: 'Owl', ownerName: 'Bea' },
    { id: 'fox', name: 'Fox', ownerName: 'Ann' },
  ];
  // The ids cover people, bots and an unknown id. People are looked up first, so a member gets
  // false for each person, and bots are matched to the viewer by owner name: Owl belongs to Bea,
  // who has isMe.
  const ids = ['host', 'me', 'cy', 'owl', 'fox', 'nobody'];
  const listRemovable = (isAdmin: boolean) =>
    ids.filter((id) => canRemoveMember(makeRoom({ people, bots, isAdmin }), id));
  expect([listRemovable(true), listRemovable(false)]).toEqual([['cy', 'owl', 'fox'], ['owl']]);
});

it('lists the names of others viewing the room', () => {
  expect(roomHereText([])).toBe('');
  expect(roomHereText(['Ann', 'Bea'])).toBe('Ann & Bea here');
  // Two names are spelled out and the rest counted: 4 - 2 = 2.
  expect(roomHereText(['Ann', 'Bea', 'Cy', 'Di'])).toBe('Ann, Bea & 2 more here');
});

it('applies a revocation without a participant id to the viewer', () => {
  expect(isMyParticipant({}, 'me')).toBe(true);
  expect(isMyParticipant({ participantId: 'me' }, 'me')).toBe(true);
  expect(isMyParticipant({ participantId: 'guest' }, 'me')).toBe(false);
  // Without a known own id, an event that names somebody never matches the viewer.
  expect(isMyParticipant({ participantId: 'guest' })).toBe(false);
});

it('builds initials from handles and names', () => {
  // Only the first two words count. An empty name splits into one empty string, so the "?" comes
  // from the missing first character, not from the default of the destructuring.
  expect(['@owl', 'Guest One Two', ''].map(initials)).toEqual(['O', 'GO', '?']);
});

it.each([
  ['hi @ow', { start: 3, query: 'ow' }],
  ['@', { start: 0, query: '' }],
  ['mail@ow', null],
  ['@owl ', null],
])('finds the mention being typed in "%s"', (draft, mention) => {
  expect(mentionAtCursor(draft, draft.length)).toEqual(mention);
});

it('inserts a mention in place of the typed text, followed by one space', () => {
  expect(insertMention('hi @o there', 5, 'owl')).toEqual({ draft: 'hi @owl there', caret: 8 });
});

it.each([
  ['@guest thanks', [], ['guest'], false],
  ['Thanks, @Guest.', [], ['guest'], false],
  ['@owl @guest', ['owl'], ['guest'], true],
  ['who can help?', [], [], true],
  ['write to a@owl', [], [], true],
])('finds the mentions in "%s", and whether a bot will answer', (text, bots, people, wakesBot) => {
  expect(parseRoomMentions(text, makeRoom())).toEqual({ bots, people, wakesBot });
  // Without bots in the room, none can answer, whatever the text says.
  expect(parseRoomMentions(text, makeRoom({ bots: [] })).wakesBot).toBe(false);
});

it('suggests an email address first, each bot once, and to members only their own bots', () => {
  const known = { handle: null, ownerName: null, ownerIsMe: false, sub: null };
  const found = [
    { ...known, kind: 'person', id: 'p', name: 'Pat@work.example' },
    { ...known, kind: 'bot', id: 'own', name: 'Pat bot', ownerIsMe: true },
  ];
  // "own" is also among the found entries and must appear once. "lent" matches "pat" too, but it
  // has a lease and is not suggested.
  const own = [
    { id: 'own', name: 'Pat bot' },
    { id: 'mine', name: 'Owl', shared: null },
    { id: 'lent', name: 'Pat helper', shared: normalizeLease({ kind: 'gift' }) },
  ];
  const ids = (query: string, isAdmin: boolean) =>
    findCandidates(query, found, own, makeRoom({ isAdmin })).map(({ id }) => id);
  expect(ids('pat', true)).toEqual(['p', 'own']);
  expect(ids('pat@work.example', true)).toEqual(['email:pat@work.example', 'p']);
  expect(ids('', false)).toEqual(['own', 'mine']);
  const served = makeRoom({ isAdmin: true, concierge: {} });
  expect(findCandidates('@vantrel', [], [], served)).toMatchObject([{ kind: 'concierge' }]);
});

// The order of the payers matters: a spent budget moves the room to the second place but does not
// remove it.
it.each([
  ['a group', {}, ['room', 'bot_owner']],
  ['a group that has spent its budget', { budget: { exhausted: true } }, ['bot_owner', 'room']],
  ['a client room', { kind: 'client_portal', isAdmin: false }, ['bot_owner']],
])('lists the possible payers for an own bot in %s', (_, record, payers) => {
  const own = { kind: 'bot', id: 'b', name: 'B', handle: null, ownerName: null, sub: null };
  expect(findPayers(makeRoom(record), { ...own, ownerIsMe: true })).toEqual(payers);
});
