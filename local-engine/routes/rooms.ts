import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono } from 'hono';
import { LONGEST_ROOM_MESSAGE, USUAL_ROOM_BUDGET_USD } from '../../src/engine/roomLimits';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { Refusal } from '../base/http/refusal';
import type { ApiEnv } from '../context';
import { findFileByPath } from '../homes/files/files';
import {
  changeRoom,
  createRoom,
  homeOf,
  type RoomSettings,
  roomKinds,
  roomTiers,
  routings,
  tellRoom,
} from '../homes/rooms';
import { tellRoomAdmins } from '../homes/threads/inboxRows';
import { isSignedIn } from '../people/sessions';
import { tellMissed } from '../rooms/catchUp';
import { MessageTeller } from '../rooms/describeMessages';
import { describeRoom, describeWholeRoom } from '../rooms/describeRoom';
import { searchDirectory } from '../rooms/directory';
import { inviteByLetter } from '../rooms/inviteByLetter';
import { createInvite, revokeInvite, ttls } from '../rooms/invites';
import { addParticipant, participantKinds, removeParticipant } from '../rooms/participants';
import { enter, isIn, listRooms, needRoomAdmin, type Place } from '../rooms/people';
import { findPlaced } from '../rooms/placed';
import { tellPresence } from '../rooms/presence';
import { beginReading, endReading, markRead } from '../rooms/reading';
import { forget, reviewLearning, saveMessage } from '../rooms/roomMemory';
import { decideInRoom, pauseRoom, retryTurn, stopTurn } from '../rooms/roomTurns';
import { say } from '../rooms/say';
import { shareChat } from '../rooms/shareChat';
import { speakIn } from '../rooms/speak';
import { askForBudget } from '../rooms/topUp';
import { sendFile, takeFile } from './files';
import { guestOrigin } from './originElsewhere';

const ID = { max: 200 };
const MOST_USD = 100_000;
const DAY = 24 * 3600_000;

const placeIn = (c: Context<ApiEnv>): Place => enter(c.var.workspace, c.req.param('id') as string);

/** What only an admin of the room may change. */
function adminPlaceIn(c: Context<ApiEnv>): Place {
  const place = placeIn(c);
  needRoomAdmin(place);
  return place;
}

const readCap = (input: Input): number | null =>
  input.optionalNumber('roomBudgetCapUsd', 0, MOST_USD) ?? null;

function readSettings(input: Input): RoomSettings {
  const tier = input.optionalOneOf('trustTier', roomTiers) ?? 'team_office';
  const isForClient = tier === 'client_scoped';
  return {
    title: input.optionalText('title', { max: 200, mayBeBlank: true })?.trim() || 'Project',
    // Clients never come into a room of the team.
    kind: isForClient
      ? 'client_portal'
      : (input.optionalOneOf('kind', roomKinds) ?? 'project_group'),
    tier,
    routing: input.optionalOneOf('routingMode', routings) ?? 'smart_role',
    capUsd: readCap(input),
    isPaused: false,
  };
}

const CLIENT_DAYS = 14;
const endOf = ({ kind }: RoomSettings, now: number): number | null =>
  kind === 'client_portal' ? now + CLIENT_DAYS * DAY : null;

export const rooms = new Hono<ApiEnv>()
  .get('/rooms', (c) => {
    const w = c.var.workspace;
    const all = listRooms(w).map((room) => describeRoom({ room, home: homeOf(w, room) }));
    return c.json({ ok: true, rooms: all, workspaceId: w.person });
  })
  .post('/rooms', async (c) => {
    const w = c.var.workspace;
    const settings = readSettings(await readInput(c));
    const room = createRoom(w, settings, endOf(settings, w.clock.now()));
    const place = { room, home: homeOf(w, room) };
    return c.json({ ok: true, room: describeWholeRoom(place, guestOrigin(c)) }, 201);
  })
  .post('/collab/chats/share', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const settings = readSettings(input);
    // Whoever shares a chat is asked for no budget, but told that there is one.
    settings.capUsd ??= USUAL_ROOM_BUDGET_USD;
    const now = w.clock.now();
    const share = {
      // An empty text stands for no chat at all.
      threadId: input.optionalText('sourceThreadId', { mayBeBlank: true })?.trim() || undefined,
      startId: input.optionalText('startMessageId', ID),
      hidesSecrets: input.optionalOneOf('redactMode', ['auto_pii_secrets', 'none']) !== 'none',
      note: input.optionalText('handoffSummary', { max: 10_000 }),
      endsAt: input.optionalNumber('expiresAt', now) ?? endOf(settings, now),
      settings,
    };
    return c.json({ ok: true, ...shareChat(w, share, guestOrigin(c)) }, 201);
  })
  .get('/rooms/directory', (c) => {
    const w = c.var.workspace;
    const items = searchDirectory(w, c.req.query('q') ?? '');
    return c.json({ ok: true, items, workspaceId: w.person });
  })
  .post('/rooms/presence', async (c) => {
    tellPresence(enter(c.var.workspace, (await readInput(c)).text('roomId', ID)));
    return c.json({ ok: true });
  })
  .get('/rooms/:id', (c) => {
    const place = placeIn(c);
    return c.json({ ok: true, room: describeWholeRoom(place, guestOrigin(c)) });
  })
  .get('/rooms/:id/messages', (c) => {
    const { home, room } = placeIn(c);
    const before = Number(c.req.query('before')) || undefined;
    const limit = queryNumber(c, 'limit', 200, 1000);
    const since = c.req.query('since');
    const teller = new MessageTeller(home, room);
    const messages = since && before ? teller.since(since, before) : teller.latest(limit, before);
    return c.json({ ok: true, messages });
  })
  .get('/rooms/:id/events', (c) => {
    const { workspace: w, caller } = c.var;
    if (w.events.isClosed) throw new Refusal(503, 'no_events', 'The event stream is closed.');
    const place = placeIn(c);
    const { room } = place;
    beginReading(place);
    w.events.open(c.env.outgoing, {
      homes: [room.id],
      person: w.person,
      isWelcome: () => isSignedIn(w, caller) && isIn(w, room, w.person),
      since: c.req.header('last-event-id') ?? c.req.query('since'),
      tellRunning: () => [],
      speak: speakIn(w, room.id),
    });
    tellPresence(place);
    c.env.outgoing.on('close', () => {
      if (w.ending.aborted || w.events.listenersTo(room.id).has(w.person)) return;
      endReading(place);
      tellPresence(place);
    });
    return RESPONSE_ALREADY_SENT;
  })
  .post('/rooms/:id/messages', async (c) => {
    const place = placeIn(c);
    const input = await readInput(c);
    const files = input.has('files') ? input.texts('files') : [];
    const saying = {
      text: input.text('text', { max: LONGEST_ROOM_MESSAGE, mayBeBlank: files.length > 0 }).trim(),
      mentions: input.has('mentions') ? input.texts('mentions') : [],
      files,
      clientMessageId: input.text('clientMessageId', ID),
    };
    return c.json({ ok: true, ...say(place, saying) });
  })
  .post('/rooms/:id/files', (c) => takeFile(c, placeIn(c).home))
  .get('/rooms/:id/messages/:messageId/files/:number', (c) => {
    const { home, room } = placeIn(c);
    const { messageId, number } = c.req.param();
    const path = findPlaced(home, room, messageId)?.attachments?.[Number(number)]?.path;
    return sendFile(c, path === undefined ? undefined : findFileByPath(home, path), 'attachment');
  })
  .post('/rooms/:id/read', async (c) => {
    markRead(placeIn(c), (await readInput(c)).number('lastReadSeq'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/catchup', (c) => c.json({ ok: true, ...tellMissed(placeIn(c)) }))
  .post('/rooms/:id/turns/:turnId/stop', (c) => {
    stopTurn(placeIn(c), c.req.param('turnId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/turns/:turnId/retry', (c) => {
    retryTurn(placeIn(c), c.req.param('turnId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/turns/:turnId/c9', async (c) => {
    const place = placeIn(c);
    const input = await readInput(c);
    decideInRoom(place, c.req.param('turnId'), {
      approvalId: input.text('approvalId', ID),
      isApproved: input.oneOf('decision', ['approved', 'declined']) === 'approved',
      operationHash: input.optionalText('operationHash', ID),
    });
    return c.json({ ok: true });
  })
  .post('/rooms/:id/participants', async (c) => {
    const place = placeIn(c);
    const input = await readInput(c);
    const email = input.optionalText('email', { max: 254 })?.trim().toLowerCase();
    if (email) {
      needRoomAdmin(place);
      const inviteUrl = await inviteByLetter(place, email, guestOrigin(c));
      return c.json({ ok: true, inviteUrl });
    }
    addParticipant(place, {
      kind: input.oneOf('kind', participantKinds),
      id: input.text('id', { max: 400 }),
      payer: input.optionalOneOf('payer', ['room', 'bot_owner']) ?? 'room',
    });
    return c.json({ ok: true });
  })
  .post('/rooms/:id/participants/:participantId/revoke', (c) => {
    removeParticipant(placeIn(c), c.req.param('participantId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/invites', async (c) => {
    const place = adminPlaceIn(c);
    const ttl = (await readInput(c)).optionalOneOf('ttl', ttls) ?? '7d';
    return c.json({ ok: true, ...createInvite(place, ttl, guestOrigin(c)) }, 201);
  })
  .post('/rooms/:id/invites/:inviteId/revoke', (c) => {
    revokeInvite(adminPlaceIn(c), c.req.param('inviteId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/memory', async (c) => {
    const place = placeIn(c);
    return c.json({ ok: true, id: saveMessage(place, (await readInput(c)).text('messageId', ID)) });
  })
  .post('/rooms/:id/memory/:memoryId/revoke', (c) => {
    forget(placeIn(c), c.req.param('memoryId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/memory/:memoryId/review', async (c) => {
    const place = placeIn(c);
    const isKept = (await readInput(c)).oneOf('decision', ['approve', 'reject']) === 'approve';
    reviewLearning(place, c.req.param('memoryId'), isKept);
    return c.json({ ok: true });
  })
  .post('/rooms/:id/budget', async (c) => {
    const { home, room } = adminPlaceIn(c);
    changeRoom(home, room, { capUsd: readCap(await readInput(c)), budgetAsked: undefined });
    tellRoom(home, room.id, 'budget');
    tellRoomAdmins(home);
    return c.json({ ok: true });
  })
  .post('/rooms/:id/pause', async (c) => {
    pauseRoom(adminPlaceIn(c), (await readInput(c)).flag('paused'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/topup-request', (c) => {
    askForBudget(placeIn(c));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/concierge/request', (c) => {
    placeIn(c);
    throw new Refusal(503, 'no_concierge', 'This Tolva has no concierge who could be called.');
  });
