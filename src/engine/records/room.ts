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

const kinds: Record<string, RoomKind> = {
  private: 'private',
  project_group: 'project_group',
  department_room: 'project_group',
  client_portal: 'client_room',
  client_room: 'client_room',
};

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

/** The value of the first member that is there. */
const first = (record: RawRecord, ...names: string[]): unknown =>
  names.map((name) => record[name]).find((value) => value !== undefined && value !== null);

const textOrNull = (value: unknown): string | null =>
  typeof value === 'string' ? value : isNumber(value) ? String(value) : null;

const textOf = (value: unknown, fallback = ''): string => textOrNull(value) ?? fallback;

const filled = (value: unknown): string | null => textOrNull(value) || null;

const texts = (value: unknown): string[] => collect(value, filled);

function aliased<T>(aliases: Record<string, T>, value: unknown): T | null {
  const name = textOf(value);
  return Object.hasOwn(aliases, name) ? (aliases[name] as T) : null;
}

/** Links come without the host that the page stands on. */
export function absoluteUrl(link: string): string {
  if (!link || /^https?:\/\//i.test(link)) return link;
  try {
    const { origin } = window.location;
    return origin && origin !== 'null' ? new URL(link, origin).href : link;
  } catch {
    return link;
  }
}

function readPerson(value: unknown): RoomPerson | null {
  const record = asRecord(value);
  const id = textOf(first(record, 'id', 'accountId'));
  if (!id) return null;
  return {
    id,
    name: textOf(first(record, 'name', 'displayName'), '?'),
    role: filled(record.role),
    online: asTrue(record.online),
    viewing: asTrue(record.viewing) || asTrue(record.here),
    isMe: asTrue(record.isMe) || asTrue(record.me),
  };
}

function readBot(value: unknown): RoomBot | null {
  const record = asRecord(value);
  const id = textOf(first(record, 'id', 'botId'));
  if (!id) return null;
  const name = filled(record.name);
  const handle = filled(first(record, 'handle', 'mention')) ?? `@${name?.toLowerCase() ?? 'bot'}`;
  return {
    id,
    handle: handle.startsWith('@') ? handle : `@${handle}`,
    name: name ?? handle,
    ownerName: filled(record.ownerName),
    payer: first(record, 'payer', 'payerKind') === 'bot_owner' ? 'bot_owner' : 'room',
    status: textOf(record.status, 'idle'),
    spentUsd: parseNumber(record.spentUsd),
    ...(record.hasUnpriced === true && { hasUnpriced: true }),
    tools: texts(record.tools),
  };
}

function readBudget(room: RawRecord): RoomBudget {
  const record = asRecord(first(room, 'budget', 'budgetState', 'budget_state'));
  return {
    capUsd: parseNumber(first(record, 'capUsd', 'cap_usd') ?? room.roomBudgetCapUsd),
    usedUsd: parseNumber(first(record, 'usedUsd', 'used_usd')) ?? 0,
    ...(record.hasUncounted === true && { hasUncounted: true }),
    ...(record.hasUnpriced === true && { hasUnpriced: true }),
    paused: asTrue(record.paused),
    exhausted: asTrue(record.exhausted) || record.state === 'exhausted',
  };
}

function readActiveTurn(room: RawRecord): RoomActiveTurn | null {
  const record = asRecord(first(room, 'activeTurn', 'active_turn'));
  const turnId = textOf(first(record, 'turnId', 'turn_id'));
  if (!turnId) return null;
  return {
    turnId,
    state: aliased(turnStates, first(record, 'state', 'status')) ?? 'working',
    byMe: asTrue(record.byMe),
  };
}

const isTtl = (value: unknown): value is RoomInviteTtl => value === '24h' || value === '30d';

/** Null for an invite without an id or a link. */
export function normalizeRoomInvite(value: unknown): RoomInvite | null {
  const record = asRecord(value);
  const id = textOf(first(record, 'id', 'inviteId'));
  const url = absoluteUrl(textOf(first(record, 'url', 'inviteUrl')));
  if (!id || !url) return null;
  return {
    id,
    url,
    code: filled(record.code),
    ttl: isTtl(record.ttl) ? record.ttl : '7d',
    expiresAt: parseNumber(record.expiresAt),
    revokedAt: parseNumber(record.revokedAt),
    email: filled(record.email),
    shutFor: collect(record.shutFor, filled),
  };
}

function readLearning(value: unknown): RoomLearning | null {
  const record = asRecord(value);
  const id = textOf(record.id);
  return id ? { id, text: textOf(record.text) } : null;
}

function readDecision(value: unknown): RoomDecision | null {
  const record = asRecord(value);
  const approvalId = textOf(record.approvalId);
  if (!approvalId) return null;
  return {
    approvalId,
    kind: textOf(record.kind, 'external'),
    amountUsd: parseNumber(record.amountUsd),
    recipient: filled(record.recipient),
    sources: texts(record.sources),
    ownerName: filled(record.ownerName),
    operationHash: filled(first(record, 'operationHash', 'operation_hash')),
  };
}

function readFile(value: unknown): RoomFile | null {
  const { name, kind } = asRecord(value);
  const known = filled(name);
  return known === null ? null : { name: known, isPicture: kind === 'image' };
}

/** Null for a message without an id. */
export function normalizeRoomMessage(value: unknown): RoomMessage | null {
  const record = asRecord(value);
  const id = textOf(first(record, 'id', 'messageId'));
  if (!id) return null;
  return {
    id,
    seqNo: parseNumber(first(record, 'seqNo', 'seq_no')) ?? 0,
    at: parseNumber(first(record, 'at', 'createdAt')) ?? Date.now(),
    authorKind: aliased(authorKinds, record.authorKind) ?? 'person',
    authorName: textOf(first(record, 'authorName', 'authorDisplayName', 'author'), '?'),
    authorId: filled(first(record, 'authorId', 'authorAccountId', 'botId')),
    text: textOf(record.text),
    files: collect(record.files, readFile),
    turnId: filled(record.turnId),
    turnState: aliased(turnStates, first(record, 'turnState', 'turn_state', 'status')),
    stoppedBy: filled(record.stoppedBy),
    nextName: filled(record.nextName),
    payerLabel: filled(record.payerLabel),
    decision: readDecision(record.decision),
    savedToMemory: asTrue(record.savedToMemory),
    memoryId: filled(record.memoryId),
  };
}

/** What the engine says of a message that somebody has just sent. */
export function normalizeSentMessage(record: RawRecord): SentRoomMessage {
  const turnId = filled(record.turnId);
  return {
    seqNo: parseNumber(record.seqNo) ?? 0,
    message: normalizeRoomMessage(record.message),
    turn:
      turnId === null
        ? null
        : {
            id: turnId,
            isWorking: record.status === 'working',
            botName: filled(record.botName),
            nextName: record.queuePos ? filled(record.nextName) : null,
            payerLabel: filled(record.payerLabel),
          },
  };
}

function readConcierge(value: unknown): Room['concierge'] {
  if (value === null || typeof value !== 'object') return null;
  const record = asRecord(value);
  return { requested: asTrue(record.requested), acceptedBy: filled(record.acceptedBy) };
}

/** Null for a room without an id; whatever else is missing has its default. */
export function normalizeRoom(value: unknown): Room | null {
  const record = asRecord(value);
  const id = textOf(first(record, 'id', 'roomId', 'room_id'));
  if (!id) return null;
  const kind = aliased(kinds, first(record, 'kind', 'roomKind', 'room_kind')) ?? 'project_group';
  return {
    workspaceId: filled(first(record, 'workspaceId', 'workspace_id')),
    id,
    title: textOf(record.title, 'Project'),
    kind,
    runtime: first(record, 'runtime', 'runtimeKind') === 'byo_vps' ? 'byo_vps' : 'cloud',
    expiresAt: parseNumber(first(record, 'expiresAt', 'expires_at')),
    people: collect(first(record, 'people', 'humans'), readPerson),
    bots: collect(record.bots, readBot),
    budget: readBudget(record),
    unreadCount: parseNumber(first(record, 'unreadCount', 'unread_count')) ?? 0,
    missedCount: parseNumber(first(record, 'missedCount', 'missed_count')) ?? 0,
    readTo: parseNumber(record.readTo),
    activeTurn: readActiveTurn(record),
    messages: collect(asList(record.messages), normalizeRoomMessage),
    invites: collect(record.invites, normalizeRoomInvite),
    learnings: collect(record.learnings, readLearning),
    isAdmin: asTrue(record.isAdmin) || asTrue(record.is_admin),
    rights: texts(record.rights),
    concierge: readConcierge(record.concierge),
  };
}

export function normalizeDirectoryEntry(value: unknown): DirectoryEntry | null {
  const record = asRecord(value);
  const id = textOf(record.id);
  if (!id) return null;
  return {
    kind: textOf(record.kind, 'person'),
    id,
    name: textOf(record.name),
    handle: filled(record.handle),
    ownerName: filled(record.ownerName),
    ownerIsMe: asTrue(record.ownerIsMe),
    sub: filled(record.sub),
  };
}
