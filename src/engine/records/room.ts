/*
 * Turns loosely shaped room data from the engine into the types of `roomTypes`. Each reader first
 * makes a record of its input, then looks up fields under their alternative names and converts
 * them to text, numbers or flags with defaults. An item that lacks its required id is reported as
 * null, and `collect` leaves such items out of lists. `normalizeRoom` combines the readers for a
 * whole room, while messages, invites and directory entries can also be normalized on their own.
 */
import { asList, asRecord, asTrue, collect, isNumber, parseNumber, type RawRecord } from './coerce';
import type {
  DirectoryEntry,
  Room,
  RoomActiveTurn,
  RoomAuthorKind,
  RoomBot,
  RoomBudget,
  RoomDecision,
  RoomFile,
  RoomInvite,
  RoomInviteTtl,
  RoomKind,
  RoomLearning,
  RoomMessage,
  RoomPerson,
  RoomTurnState,
  SentRoomMessage,
} from './roomTypes';

/**
 * Several names used by the engine lead to one kind, so the rest of the client handles only the
 * values on the right. A new engine name has to be added here, or its rooms become
 * "project_group".
 */
const kinds: Record<string, RoomKind> = {
  private: 'private',
  project_group: 'project_group',
  department_room: 'project_group',
  client_portal: 'client_room',
  client_room: 'client_room',
};

/**
 * Names that are not listed resolve to null. An active turn then counts as "working", while a
 * message gets no turn state.
 */
const turnStates: Record<string, RoomTurnState> = {
  queued: 'queued',
  working: 'working',
  awaiting_c9: 'awaiting_owner',
  awaiting_owner: 'awaiting_owner',
  done: 'done',
  completed: 'done',
  failed: 'failed',
  error: 'failed',
  stopped: 'stopped',
  cancelled: 'stopped',
};

const authorKinds: Record<string, RoomAuthorKind> = {
  person: 'person',
  human: 'person',
  bot: 'bot',
  concierge: 'concierge',
  vantrel_concierge: 'concierge',
  system: 'system',
};

/** Returns the value of the first field that exists. */
const firstValue = (record: RawRecord, ...names: string[]): unknown =>
  names.map((name) => record[name]).find((value) => value !== undefined && value !== null);

/**
 * Numbers are accepted because ids can arrive as numbers: 7 becomes "7". Objects and booleans give
 * null and are never converted, so an object with a broken `toString` cannot cause an exception.
 */
const textOrNull = (value: unknown): string | null =>
  typeof value === 'string' ? value : isNumber(value) ? String(value) : null;

/**
 * The fallback replaces only values that are not text or numbers. An empty text stays empty, so a
 * room with the title '' does not become "Project".
 */
const readText = (value: unknown, fallback = ''): string => textOrNull(value) ?? fallback;

/**
 * Uses `||` and not `??`, so that an empty text counts as missing too.
 */
const readFilledText = (value: unknown): string | null => textOrNull(value) || null;

const readTexts = (value: unknown): string[] => collect(value, readFilledText);

function resolveAlias<T>(aliases: Record<string, T>, value: unknown): T | null {
  const name = readText(value);
  // Checks for an own property, because names such as "toString" or "constructor" would otherwise
  // return members that the table inherits.
  return Object.hasOwn(aliases, name) ? (aliases[name] as T) : null;
}

/** Adds the origin of this page to a link, because the engine sends links without one. */
export function absoluteUrl(link: string): string {
  // An empty link must stay empty. Resolved against the origin it would become the address of the
  // page, and `normalizeRoomInvite` could no longer recognize an invite without a link.
  if (!link || /^https?:\/\//i.test(link)) return link;
  // Reading `window` throws outside a browser, and `new URL` throws on a malformed link. In both
  // cases the link is kept as it came.
  try {
    const { origin } = window.location;
    // Pages with an opaque origin report it as the text "null", which cannot serve as a base.
    return origin && origin !== 'null' ? new URL(link, origin).href : link;
  } catch {
    return link;
  }
}

function readPerson(value: unknown): RoomPerson | null {
  const record = asRecord(value);
  const id = readText(firstValue(record, 'id', 'accountId'));
  if (!id) return null;
  // The flags with two names are true if either field is true. This differs from `firstValue`,
  // where an earlier false would hide a later true.
  return {
    id,
    name: readText(firstValue(record, 'name', 'displayName'), '?'),
    role: readFilledText(record.role),
    online: asTrue(record.online),
    viewing: asTrue(record.viewing) || asTrue(record.here),
    isMe: asTrue(record.isMe) || asTrue(record.me),
  };
}

function readBot(value: unknown): RoomBot | null {
  const record = asRecord(value);
  // `firstValue` skips only null and undefined. With { id: '', botId: 'b' } it stops at the empty
  // `id`, and the bot is dropped.
  const id = readText(firstValue(record, 'id', 'botId'));
  if (!id) return null;
  const name = readFilledText(record.name);
  const handle =
    readFilledText(firstValue(record, 'handle', 'mention')) ?? `@${name?.toLowerCase() ?? 'bot'}`;
  return {
    id,
    handle: handle.startsWith('@') ? handle : `@${handle}`,
    name: name ?? handle,
    ownerName: readFilledText(record.ownerName),
    payer: firstValue(record, 'payer', 'payerKind') === 'bot_owner' ? 'bot_owner' : 'room',
    status: readText(record.status, 'idle'),
    spentUsd: parseNumber(record.spentUsd),
    ...(record.hasUnpriced === true && { hasUnpriced: true }),
    tools: readTexts(record.tools),
  };
}

function readBudget(room: RawRecord): RoomBudget {
  const record = asRecord(firstValue(room, 'budget', 'budgetState', 'budget_state'));
  // The cap can also stand on the room itself, which is consulted only if the budget has none.
  // Exhaustion is taken from the engine and not computed, so 16 used of 20 can still be exhausted.
  return {
    capUsd: parseNumber(firstValue(record, 'capUsd', 'cap_usd') ?? room.roomBudgetCapUsd),
    usedUsd: parseNumber(firstValue(record, 'usedUsd', 'used_usd')) ?? 0,
    ...(record.hasUncounted === true && { hasUncounted: true }),
    ...(record.hasUnpriced === true && { hasUnpriced: true }),
    paused: asTrue(record.paused),
    exhausted: asTrue(record.exhausted) || record.state === 'exhausted',
  };
}

function readActiveTurn(room: RawRecord): RoomActiveTurn | null {
  const record = asRecord(firstValue(room, 'activeTurn', 'active_turn'));
  const turnId = readText(firstValue(record, 'turnId', 'turn_id'));
  if (!turnId) return null;
  // A turn with an id is assumed to be running if its state is missing or unknown.
  return {
    turnId,
    state: resolveAlias(turnStates, firstValue(record, 'state', 'status')) ?? 'working',
    byMe: asTrue(record.byMe),
  };
}

/**
 * "7d" is not listed because it is the default for every other value.
 */
const isTtl = (value: unknown): value is RoomInviteTtl => value === '24h' || value === '30d';

/** Returns null for an invite without an id or a link. */
export function normalizeRoomInvite(value: unknown): RoomInvite | null {
  const record = asRecord(value);
  const id = readText(firstValue(record, 'id', 'inviteId'));
  const url = absoluteUrl(readText(firstValue(record, 'url', 'inviteUrl')));
  // An invite is useless without its link, and its id is needed to tell it from others, so both
  // are required.
  if (!id || !url) return null;
  return {
    id,
    url,
    code: readFilledText(record.code),
    ttl: isTtl(record.ttl) ? record.ttl : '7d',
    expiresAt: parseNumber(record.expiresAt),
    revokedAt: parseNumber(record.revokedAt),
    email: readFilledText(record.email),
    shutFor: collect(record.shutFor, readFilledText),
  };
}

function readLearning(value: unknown): RoomLearning | null {
  const record = asRecord(value);
  const id = readText(record.id);
  return id ? { id, text: readText(record.text) } : null;
}

function readDecision(value: unknown): RoomDecision | null {
  const record = asRecord(value);
  const approvalId = readText(record.approvalId);
  // The approval id identifies what is being decided. Without it the message remains, but its
  // `decision` is null.
  if (!approvalId) return null;
  return {
    approvalId,
    kind: readText(record.kind, 'external'),
    amountUsd: parseNumber(record.amountUsd),
    recipient: readFilledText(record.recipient),
    sources: readTexts(record.sources),
    ownerName: readFilledText(record.ownerName),
    operationHash: readFilledText(firstValue(record, 'operationHash', 'operation_hash')),
  };
}

function readFile(value: unknown): RoomFile | null {
  const { name, kind } = asRecord(value);
  const known = readFilledText(name);
  return known === null ? null : { name: known, isPicture: kind === 'image' };
}

/** Returns null for a message without an id. */
export function normalizeRoomMessage(value: unknown): RoomMessage | null {
  const record = asRecord(value);
  const id = readText(firstValue(record, 'id', 'messageId'));
  if (!id) return null;
  // A missing time becomes the current time, so normalizing the same message twice can give
  // different values of `at`. A missing position becomes 0. `status` is the last source of the
  // turn state, and a status outside `turnStates` gives null, not a default.
  return {
    id,
    seqNo: parseNumber(firstValue(record, 'seqNo', 'seq_no')) ?? 0,
    at: parseNumber(firstValue(record, 'at', 'createdAt')) ?? Date.now(),
    authorKind: resolveAlias(authorKinds, record.authorKind) ?? 'person',
    authorName: readText(firstValue(record, 'authorName', 'authorDisplayName', 'author'), '?'),
    authorId: readFilledText(firstValue(record, 'authorId', 'authorAccountId', 'botId')),
    clientMessageId: readFilledText(record.clientMessageId),
    text: readText(record.text),
    files: collect(record.files, readFile),
    turnId: readFilledText(record.turnId),
    turnState: resolveAlias(turnStates, firstValue(record, 'turnState', 'turn_state', 'status')),
    stoppedBy: readFilledText(record.stoppedBy),
    nextName: readFilledText(record.nextName),
    payerLabel: readFilledText(record.payerLabel),
    decision: readDecision(record.decision),
    savedToMemory: asTrue(record.savedToMemory),
    memoryId: readFilledText(record.memoryId),
  };
}

/** Reads the engine's response to a message that was just sent. */
export function normalizeSentMessage(record: RawRecord): SentRoomMessage {
  // Decides whether the response has a turn at all; the other turn fields are ignored without it.
  const turnId = readFilledText(record.turnId);
  // `message` can be null while `seqNo` is still set, so callers have to handle both. `nextName`
  // is read only when `queuePos` is truthy; a position of 0 gives null.
  return {
    seqNo: parseNumber(record.seqNo) ?? 0,
    message: normalizeRoomMessage(record.message),
    turn:
      turnId === null
        ? null
        : {
            id: turnId,
            isWorking: record.status === 'working',
            botName: readFilledText(record.botName),
            nextName: record.queuePos ? readFilledText(record.nextName) : null,
            payerLabel: readFilledText(record.payerLabel),
          },
  };
}

function readConcierge(value: unknown): Room['concierge'] {
  // Has to come before `asRecord`, because null means that the service is not available, while an
  // empty object means that nothing was requested yet.
  if (value === null || typeof value !== 'object') return null;
  const record = asRecord(value);
  return { requested: asTrue(record.requested), acceptedBy: readFilledText(record.acceptedBy) };
}

/** Returns null for a room without an id. Other missing fields get defaults. */
export function normalizeRoom(value: unknown): Room | null {
  const record = asRecord(value);
  const id = readText(firstValue(record, 'id', 'roomId', 'room_id'));
  if (!id) return null;
  const kind =
    resolveAlias(kinds, firstValue(record, 'kind', 'roomKind', 'room_kind')) ?? 'project_group';
  // `firstNewId` and `accessRevoked` are not part of the result, so code that replaces a stored
  // room with a new one has to carry them over itself. `readTo` stays null if unknown, unlike the
  // counters, which become 0.
  return {
    workspaceId: readFilledText(firstValue(record, 'workspaceId', 'workspace_id')),
    id,
    title: readText(record.title, 'Project'),
    kind,
    runtime: firstValue(record, 'runtime', 'runtimeKind') === 'byo_vps' ? 'byo_vps' : 'cloud',
    expiresAt: parseNumber(firstValue(record, 'expiresAt', 'expires_at')),
    people: collect(firstValue(record, 'people', 'humans'), readPerson),
    bots: collect(record.bots, readBot),
    budget: readBudget(record),
    unreadCount: parseNumber(firstValue(record, 'unreadCount', 'unread_count')) ?? 0,
    missedCount: parseNumber(firstValue(record, 'missedCount', 'missed_count')) ?? 0,
    readTo: parseNumber(record.readTo),
    activeTurn: readActiveTurn(record),
    messages: collect(asList(record.messages), normalizeRoomMessage),
    invites: collect(record.invites, normalizeRoomInvite),
    learnings: collect(record.learnings, readLearning),
    isAdmin: asTrue(record.isAdmin) || asTrue(record.is_admin),
    rights: readTexts(record.rights),
    concierge: readConcierge(record.concierge),
  };
}

/**
 * Returns null without an id. A missing name becomes an empty text here, not a placeholder as for
 * people in a room, and `email` is not read.
 */
export function normalizeDirectoryEntry(value: unknown): DirectoryEntry | null {
  const record = asRecord(value);
  const id = readText(record.id);
  if (!id) return null;
  return {
    kind: readText(record.kind, 'person'),
    id,
    name: readText(record.name),
    handle: readFilledText(record.handle),
    ownerName: readFilledText(record.ownerName),
    ownerIsMe: asTrue(record.ownerIsMe),
    sub: readFilledText(record.sub),
  };
}
