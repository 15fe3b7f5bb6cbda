/*
 * Translates requests about shared rooms into calls to the room modules: it reads and bounds the
 * input, checks who is asking and shapes the answer. Paths with a room id first turn that id into
 * a `RoomContext`, the room together with its workspace, and people without access are refused
 * there. Budget changes, pausing and invite links go through the stricter admin variant. The event
 * stream differs from the JSON routes, because it writes to the Node response itself and goes on
 * after its handler has returned.
 */
import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response';
import { type Context, Hono } from 'hono';
import { collapseText } from '../../src/engine/migration/text';
import { DEFAULT_ROOM_BUDGET_USD, MAX_ROOM_MESSAGE_LENGTH } from '../../src/engine/roomLimits';
import { ApiError } from '../base/http/apiError';
import { type Input, queryNumber, readInput } from '../base/http/input';
import { createPacer } from '../base/letOthersPass';
import type { ApiEnv } from '../context';
import { isSignedIn } from '../people/sessions';
import { requestBudget } from '../rooms/budgetRequests';
import { addParticipant, participantKinds, removeParticipant } from '../rooms/changeParticipants';
import { describeRoom, describeRoomWithMessages } from '../rooms/describeRoom';
import { searchDirectory } from '../rooms/directory';
import { inviteByEmail } from '../rooms/inviteByEmail';
import { publishPresence } from '../rooms/presence';
import { markRead, startViewing, stopViewing } from '../rooms/readState';
import { getRoomEventFormatter } from '../rooms/roomEvents';
import { createInvite, inviteTtls, revokeInvite } from '../rooms/roomInvites';
import {
  hasRoomAccess,
  listRooms,
  type RoomContext,
  requireRoomAccess,
  requireRoomAdmin,
} from '../rooms/roomMembers';
import { deleteMemory, reviewLearning, saveMessageToMemory } from '../rooms/roomMemory';
import { RoomMessageSerializer } from '../rooms/roomMessageSerializer';
import { findRoomMessage } from '../rooms/roomMessages';
import { decideInRoom, pauseRoom, retryTurn, stopTurn } from '../rooms/roomTurns';
import { sendRoomMessage } from '../rooms/sendRoomMessage';
import { shareChat } from '../rooms/shareChat';
import { summarizeUnread } from '../rooms/unreadSummary';
import { findFileByPath } from '../workspaces/files/files';
import {
  changeRoom,
  createRoom,
  getRoomWorkspace,
  publishRoomEvent,
  type RoomSettings,
  roomKinds,
  roomRoutings,
  roomTiers,
} from '../workspaces/rooms';
import { notifyRoomAdmins } from '../workspaces/threads/inboxRows';
import { receiveFile, sendFile } from './files';
import { getGuestOrigin } from './linkOrigins';

const ID = { max: 200 };
const MAX_BUDGET_USD = 100_000;
/**
 * In milliseconds, like the clock values it is added to: 24 * 3,600,000 = 86,400,000.
 */
const DAY = 24 * 3600_000;

/**
 * Use it only under paths with `:id`, because the cast hides a missing parameter from the type
 * checker. The presence route gets its room from the body and therefore calls `requireRoomAccess`
 * directly.
 */
const requireRoomContext = (c: Context<ApiEnv>): RoomContext =>
  requireRoomAccess(c.var.workspace, c.req.param('id') as string);

/**
 * Membership is checked before the admin role. The result of `requireRoomAdmin` is ignored, so it
 * can refuse only by throwing.
 */
function requireAdminContext(c: Context<ApiEnv>): RoomContext {
  const context = requireRoomContext(c);
  requireRoomAdmin(context);
  return context;
}

/**
 * A missing cap becomes null, while a sent 0 stays 0, because `??` replaces only null and
 * undefined. The route for sharing a chat then replaces the null with its default budget.
 */
const readCap = (input: Input): number | null =>
  input.optionalNumber('roomBudgetCapUsd', 0, MAX_BUDGET_USD) ?? null;

/**
 * Fills in a default for whatever the client leaves out. With the tier `client_scoped`, a sent
 * `kind` is not even read, so it cannot contradict the tier. A title that is empty after
 * collapsing becomes "Project".
 */
function readSettings(input: Input): RoomSettings {
  const tier = input.optionalOneOf('trustTier', roomTiers) ?? 'team_office';
  const isForClient = tier === 'client_scoped';
  return {
    title:
      collapseText(input.optionalText('title', { max: 200, mayBeBlank: true }) ?? '') || 'Project',
    // Rooms for the user's customers have a kind of their own, which keeps them separate from the
    // rooms of the team.
    kind: isForClient
      ? 'client_portal'
      : (input.optionalOneOf('kind', roomKinds) ?? 'project_group'),
    tier,
    routing: input.optionalOneOf('routingMode', roomRoutings) ?? 'smart_role',
    capUsd: readCap(input),
    isPaused: false,
  };
}

const CLIENT_PORTAL_DAYS = 14;
/**
 * The end depends on the kind, not on the tier. A client portal created at time t ends at t + 14 *
 * 86,400,000 = t + 1,209,600,000 ms; other kinds get null, which means no default end.
 */
const getDefaultEnd = ({ kind }: RoomSettings, now: number): number | null =>
  kind === 'client_portal' ? now + CLIENT_PORTAL_DAYS * DAY : null;

export const rooms = new Hono<ApiEnv>()
  .get('/rooms', async (c) => {
    const w = c.var.workspace;
    const pace = createPacer();
    const all = [];
    for (const room of listRooms(w)) {
      // Other requests can run during this wait, so the access check has to come after it. Checked
      // before the wait, the answer could be outdated when the room is described.
      await pace();
      // The person may have left the room meanwhile.
      if (!hasRoomAccess(w, room, w.person)) continue;
      all.push(describeRoom({ room, workspace: getRoomWorkspace(w, room) }));
    }
    return c.json({ ok: true, rooms: all, workspaceId: w.person });
  })
  .post('/rooms', async (c) => {
    const w = c.var.workspace;
    const settings = readSettings(await readInput(c));
    // The clock is read after the body has arrived, so a slow upload does not shorten the default
    // lifetime.
    const room = createRoom(w, settings, getDefaultEnd(settings, w.clock.now()));
    const context = { room, workspace: getRoomWorkspace(w, room) };
    const described = describeRoomWithMessages(context, c.var.caller, getGuestOrigin(c));
    return c.json({ ok: true, room: described }, 201);
  })
  .post('/collab/chats/share', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const settings = readSettings(input);
    // The dialog for sharing a chat has no field for the budget, but mentions that there is one.
    settings.capUsd ??= DEFAULT_ROOM_BUDGET_USD;
    const now = w.clock.now();
    // Secrets are hidden unless the client explicitly sends `none`, so a missing `redactMode`
    // keeps the redaction on. A sent `expiresAt` has the current time as its lower bound and takes
    // precedence over the default end, also for client portals.
    const share = {
      // An empty text means that no chat is shared.
      threadId: input.optionalText('sourceThreadId', { mayBeBlank: true })?.trim() || undefined,
      startId: input.optionalText('startMessageId', ID),
      hidesSecrets: input.optionalOneOf('redactMode', ['auto_pii_secrets', 'none']) !== 'none',
      note: input.optionalText('handoffSummary', { max: 10_000 }),
      endsAt: input.optionalNumber('expiresAt', now) ?? getDefaultEnd(settings, now),
      settings,
    };
    return c.json({ ok: true, ...(await shareChat(w, share, getGuestOrigin(c))) }, 201);
  })
  .get('/rooms/directory', async (c) => {
    const w = c.var.workspace;
    const items = await searchDirectory(w, c.req.query('q') ?? '');
    return c.json({ ok: true, items, workspaceId: w.person });
  })
  .post('/rooms/presence', async (c) => {
    publishPresence(requireRoomAccess(c.var.workspace, (await readInput(c)).text('roomId', ID)));
    return c.json({ ok: true });
  })
  .get('/rooms/:id', (c) => {
    const context = requireRoomContext(c);
    const described = describeRoomWithMessages(context, c.var.caller, getGuestOrigin(c));
    return c.json({ ok: true, room: described });
  })
  .get('/rooms/:id/messages', (c) => {
    const { workspace, room } = requireRoomContext(c);
    // A missing value gives NaN and an empty one gives 0. Both become undefined, which means no
    // upper bound.
    const before = Number(c.req.query('before')) || undefined;
    const limit = queryNumber(c, 'limit', 200, 1000);
    const since = c.req.query('since');
    const serializer = new RoomMessageSerializer(workspace, room);
    // The range query needs both `since` and `before`, and does not use `limit`. With only one of
    // them, the newest messages are listed, bounded by `before` if it was sent.
    const messages =
      since && before ? serializer.listSince(since, before) : serializer.listLatest(limit, before);
    return c.json({ ok: true, messages });
  })
  .get('/rooms/:id/events', (c) => {
    const { workspace: w, caller } = c.var;
    // This check and the access check must come before `open`. Once the stream has taken over the
    // response, an error can no longer be answered with a status and JSON.
    if (w.events.isClosed) throw new ApiError(503, 'no_events', 'The event stream is closed.');
    const context = requireRoomContext(c);
    const { room } = context;
    startViewing(context);
    w.events.open(c.env.outgoing, {
      workspaceIds: [room.id],
      person: w.person,
      // A function instead of a fixed answer, so that the stream can ask again while it is open.
      // The answer turns false after the session ends or the person loses access to the room.
      isAuthorized: () => isSignedIn(w, caller) && hasRoomAccess(w, room, w.person),
      since: c.req.header('last-event-id') ?? c.req.query('since'),
      listRunningTurns: () => [],
      format: getRoomEventFormatter(w, room.id),
    });
    publishPresence(context);
    c.env.outgoing.on('close', () => {
      // Someone with the room open in two tabs is still among the listeners after closing one, so
      // they keep counting as a viewer. During shutdown, nothing is changed or published either.
      if (w.shutdownSignal.aborted || w.events.listListeners(room.id).has(w.person)) return;
      stopViewing(context);
      publishPresence(context);
    });
    // Tells the Node adapter not to write a response of its own, since the event stream already
    // uses `outgoing`.
    return RESPONSE_ALREADY_SENT;
  })
  .post('/rooms/:id/messages', async (c) => {
    const context = requireRoomContext(c);
    const input = await readInput(c);
    // Read before the text, because the text may be blank only if at least one file comes with it.
    // A missing field and an empty list both count as no files.
    const files = input.has('files') ? input.texts('files') : [];
    const message = {
      text: input
        .text('text', { max: MAX_ROOM_MESSAGE_LENGTH, mayBeBlank: files.length > 0 })
        .trim(),
      mentions: input.has('mentions') ? input.texts('mentions') : [],
      files,
      clientMessageId: input.text('clientMessageId', ID),
    };
    return c.json({ ok: true, ...sendRoomMessage(context, message) });
  })
  .post('/rooms/:id/files', (c) => receiveFile(c, requireRoomContext(c).workspace))
  .get('/rooms/:id/messages/:messageId/files/:number', (c) => {
    const { workspace, room } = requireRoomContext(c);
    const { messageId, number } = c.req.param();
    // The client names an attachment by its position in the stored message and never sends a path.
    // Positions start at 0, so "1" means the second attachment. An unknown message, a number out
    // of range or a non-number such as "x" leaves the path undefined, and then no file is looked
    // up.
    const path = findRoomMessage(workspace, room, messageId)?.attachments?.[Number(number)]?.path;
    return sendFile(
      c,
      path === undefined ? undefined : findFileByPath(workspace, path),
      'attachment',
    );
  })
  .post('/rooms/:id/read', async (c) => {
    // Arguments are evaluated from left to right, so access is checked before the body is read.
    markRead(requireRoomContext(c), (await readInput(c)).number('lastReadSeq'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/catchup', (c) =>
    c.json({ ok: true, ...summarizeUnread(requireRoomContext(c)) }),
  )
  .post('/rooms/:id/turns/:turnId/stop', (c) => {
    stopTurn(requireRoomContext(c), c.req.param('turnId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/turns/:turnId/retry', (c) => {
    retryTurn(requireRoomContext(c), c.req.param('turnId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/turns/:turnId/c9', async (c) => {
    const context = requireRoomContext(c);
    const input = await readInput(c);
    // Only the two listed words are accepted, so a misspelled decision does not silently count as
    // declined.
    const outcome = decideInRoom(context, c.req.param('turnId'), {
      approvalId: input.text('approvalId', ID),
      isApproved: input.oneOf('decision', ['approved', 'declined']) === 'approved',
      operationHash: input.optionalText('operationHash', ID),
    });
    return c.json({ ok: true, outcome });
  })
  .post('/rooms/:id/participants', async (c) => {
    const context = requireRoomContext(c);
    const input = await readInput(c);
    const email = input.optionalText('email', { max: 254 })?.trim().toLowerCase();
    // An email takes precedence: `kind`, `id` and `payer` are then not read. An email of only
    // spaces is empty after trimming and leads to the ordinary path below, which needs `kind` and
    // `id`.
    if (email) {
      requireRoomAdmin(context);
      const inviteUrl = await inviteByEmail(context, email, getGuestOrigin(c));
      return c.json({ ok: true, inviteUrl });
    }
    await addParticipant(context, {
      kind: input.oneOf('kind', participantKinds),
      id: input.text('id', { max: 400 }),
      payer: input.optionalOneOf('payer', ['room', 'bot_owner']) ?? 'room',
    });
    return c.json({ ok: true });
  })
  .post('/rooms/:id/participants/:participantId/revoke', (c) => {
    removeParticipant(requireRoomContext(c), c.req.param('participantId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/invites', async (c) => {
    const context = requireAdminContext(c);
    const ttl = (await readInput(c)).optionalOneOf('ttl', inviteTtls) ?? '7d';
    return c.json({ ok: true, ...createInvite(context, ttl, getGuestOrigin(c)) }, 201);
  })
  .post('/rooms/:id/invites/:inviteId/revoke', (c) => {
    revokeInvite(requireAdminContext(c), c.req.param('inviteId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/memory', async (c) => {
    const context = requireRoomContext(c);
    return c.json({
      ok: true,
      id: saveMessageToMemory(context, (await readInput(c)).text('messageId', ID)),
    });
  })
  .post('/rooms/:id/memory/:memoryId/revoke', (c) => {
    deleteMemory(requireRoomContext(c), c.req.param('memoryId'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/memory/:memoryId/review', async (c) => {
    const context = requireRoomContext(c);
    const isKept = (await readInput(c)).oneOf('decision', ['approve', 'reject']) === 'approve';
    reviewLearning(context, c.req.param('memoryId'), isKept);
    return c.json({ ok: true });
  })
  .post('/rooms/:id/budget', async (c) => {
    const { workspace, room } = requireAdminContext(c);
    // Leaving out the amount removes the cap instead of keeping the old one. Clearing
    // `budgetAsked` in the same change means that no earlier request for budget stays marked on
    // the room.
    changeRoom(workspace, room, { capUsd: readCap(await readInput(c)), budgetAsked: undefined });
    // Published after the change, so that clients that reload the room on this event find the new
    // cap.
    publishRoomEvent(workspace, room.id, 'budget');
    notifyRoomAdmins(workspace);
    return c.json({ ok: true });
  })
  .post('/rooms/:id/pause', async (c) => {
    pauseRoom(requireAdminContext(c), (await readInput(c)).flag('paused'));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/topup-request', (c) => {
    requestBudget(requireRoomContext(c));
    return c.json({ ok: true });
  })
  .post('/rooms/:id/concierge/request', (c) => {
    // Called only for its check: people without access get that error and not the 503, which would
    // confirm that the room exists.
    requireRoomContext(c);
    throw new ApiError(503, 'no_concierge', 'This Tolva has no concierge to call.');
  });
