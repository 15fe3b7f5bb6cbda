import { jsonInit } from '../callApi';
import { newId } from '../client/headers';
import { asSentText, collect, isFilledText, nonEmptyText, type RawRecord } from '../records/coerce';
import {
  absoluteUrl,
  normalizeDirectoryEntry,
  normalizeRoom,
  normalizeRoomInvite,
  normalizeRoomMessage,
  normalizeSentMessage,
} from '../records/room';
import type {
  DirectoryEntry,
  Room,
  RoomDecision,
  RoomInvite,
  RoomInviteTtl,
  RoomMessage,
  RoomPayer,
  RoomPreset,
  SentRoomMessage,
} from '../records/roomTypes';
import { sharingFetch } from '../sharingFetch';

const rooms = '/api/rooms';
const part = encodeURIComponent;
const day = 86_400_000;

export const ROOM_INVITE_TTLS_MS: Record<RoomInviteTtl, number> = {
  '24h': day,
  '7d': 7 * day,
  '30d': 30 * day,
};

const trustTiers: Record<RoomPreset, string> = {
  family: 'family_full',
  team: 'team_office',
  client: 'client_scoped',
};

/** Names a message, a call or a tab. */
export const newRoomId = () => `r20a-${newId()}`;

const post = (path: string, payload: object = {}): Promise<RawRecord> =>
  sharingFetch(path, {
    ...jsonInit('POST', payload),
    headers: { 'idempotency-key': newRoomId() },
  });

const postTo = (roomId: string, action: string, payload?: object) =>
  post(`${rooms}/${part(roomId)}/${action}`, payload);

/** Where new rooms belong, as the engine last told it. */
let workspaceId: string | null = null;

const inWorkspace = () => (workspaceId === null ? {} : { workspaceId });

function rememberWorkspace(body: RawRecord): void {
  workspaceId = nonEmptyText(body.workspaceId) ?? nonEmptyText(body.workspace_id) ?? workspaceId;
}

interface RoomDraft {
  title: string;
  preset: RoomPreset;
  capUsd: number | null;
}

interface ChatShare {
  threadId: string;
  /** Null for the whole chat. */
  startMessageId: string | null;
  /** The engine hides personal data and keys; the page never sends a redacted text. */
  hidesSecrets: boolean;
  note: string;
  preset: RoomPreset;
  expiresAt: number | null;
  title: string;
}

/** As long as a large file may take. */
const UPLOAD_MS = 120_000;

/** The calls of rooms. Each rejects with an EngineError that bears a code. */
export const RoomsApi = {
  async list(): Promise<Room[]> {
    const body = await sharingFetch(rooms);
    const list = collect(body.rooms ?? body.items, normalizeRoom);
    const home =
      list.find((room) => room.kind !== 'private' && room.workspaceId) ??
      list.find((room) => room.workspaceId);
    rememberWorkspace({ workspaceId: home?.workspaceId });
    rememberWorkspace(body);
    return list;
  },

  async get(roomId: string): Promise<Room | null> {
    const body = await sharingFetch(`${rooms}/${part(roomId)}`);
    return normalizeRoom(body.room ?? body);
  },

  /** The messages that stand before a place, from the one with an id on where one is sought. */
  async earlier(roomId: string, before: number, since?: string): Promise<RoomMessage[]> {
    const wanted = `before=${before}&limit=200${since ? `&since=${part(since)}` : ''}`;
    const body = await sharingFetch(`${rooms}/${part(roomId)}/messages?${wanted}`);
    return collect(body.messages, normalizeRoomMessage);
  },

  async create({ title, preset, capUsd }: RoomDraft): Promise<Room | null> {
    const body = await post(rooms, {
      title,
      trustTier: trustTiers[preset],
      kind: preset === 'client' ? 'client_portal' : 'project_group',
      routingMode: 'smart_role',
      roomBudgetCapUsd: capUsd,
      humans: [],
      bots: [],
      ...inWorkspace(),
    });
    return normalizeRoom(body.room ?? body);
  },

  async shareChat(share: ChatShare) {
    const body = await post('/api/collab/chats/share', {
      sourceThreadId: share.threadId,
      startMessageId: share.startMessageId,
      redactMode: share.hidesSecrets ? 'auto_pii_secrets' : 'none',
      ...(share.note && { handoffSummary: share.note }),
      recipients: [],
      trustTier: trustTiers[share.preset],
      expiresAt: share.expiresAt,
      title: share.title,
      ...inWorkspace(),
    });
    return {
      roomId: nonEmptyText(body.roomId) ?? nonEmptyText(body.room_id),
      inviteUrl: absoluteUrl(nonEmptyText(body.inviteUrl) ?? nonEmptyText(body.invite_url) ?? ''),
    };
  },

  addParticipant: (
    roomId: string,
    { kind, id }: Pick<DirectoryEntry, 'kind' | 'id'>,
    payer: RoomPayer,
  ) => postTo(roomId, 'participants', { kind, id, ...(kind === 'bot' && { payer }) }),
  /** Sends a letter. Where the engine sends none, it resolves to the link that was to stand in it. */
  async inviteByEmail(roomId: string, { id, email }: DirectoryEntry): Promise<string | null> {
    const body = await postTo(roomId, 'participants', { kind: 'person', id, email });
    const link = nonEmptyText(body.inviteUrl);
    return link && absoluteUrl(link);
  },
  revokeParticipant: (roomId: string, id: string) =>
    postTo(roomId, `participants/${part(id)}/revoke`),

  /** Null when the engine has shown the link once already and keeps it to itself. */
  async createInvite(roomId: string, ttl: RoomInviteTtl): Promise<RoomInvite | null> {
    const expiresAt = Date.now() + ROOM_INVITE_TTLS_MS[ttl];
    const body = await postTo(roomId, 'invites', { ttl, expiresAt, audienceScope: 'room_only' });
    if (body.secretNotReissued === true) return null;
    return normalizeRoomInvite({ expiresAt, ...body, ttl, revokedAt: null });
  },
  revokeInvite: (roomId: string, id: string) => postTo(roomId, `invites/${part(id)}/revoke`),

  /** The engine takes a message once, however often it is sent under its id. */
  async send(
    roomId: string,
    text: string,
    mentions: string[],
    clientMessageId: string,
    /** The paths of what the room was given for it. */
    files: string[] = [],
  ): Promise<SentRoomMessage> {
    const named = files.length > 0 && { files };
    return normalizeSentMessage(
      await postTo(roomId, 'messages', { text, mentions, clientMessageId, ...named }),
    );
  },
  /** Hands a file to the room. Resolves to the path by which a message names it. */
  async upload(roomId: string, file: File, uploadId: string): Promise<string> {
    const { path } = await sharingFetch(
      `${rooms}/${part(roomId)}/files?name=${part(file.name)}&uploadId=${part(uploadId)}`,
      {
        method: 'POST',
        body: file,
        headers: { 'content-type': file.type || 'application/octet-stream' },
      },
      UPLOAD_MS,
    );
    return asSentText(path);
  },
  read: (roomId: string, lastReadSeq: number) => postTo(roomId, 'read', { lastReadSeq }),
  async catchUp(roomId: string) {
    const { summary, lines } = await postTo(roomId, 'catchup');
    return {
      summary: nonEmptyText(summary),
      lines: collect(lines, (line) => (isFilledText(line) ? line : null)),
    };
  },

  stop: (roomId: string, turnId: string) => postTo(roomId, `turns/${part(turnId)}/stop`),
  retry: (roomId: string, turnId: string) => postTo(roomId, `turns/${part(turnId)}/retry`),
  decide: (
    roomId: string,
    turnId: string,
    { approvalId, operationHash }: RoomDecision,
    decision: 'approved' | 'declined',
  ) =>
    postTo(roomId, `turns/${part(turnId)}/c9`, {
      approvalId,
      decision,
      ...(operationHash && { operationHash }),
    }),

  /** Resolves to the id of the new memory. */
  async saveMemory(roomId: string, messageId: string): Promise<string | null> {
    const body = await postTo(roomId, 'memory', { messageId });
    return nonEmptyText(body.id) ?? nonEmptyText(body.memoryId);
  },
  revokeMemory: (roomId: string, id: string) => postTo(roomId, `memory/${part(id)}/revoke`),
  reviewLearning: (roomId: string, id: string, decision: 'approve' | 'reject') =>
    postTo(roomId, `memory/${part(id)}/review`, { decision }),

  requestTopUp: (roomId: string) => postTo(roomId, 'topup-request'),
  pause: (roomId: string, paused: boolean) => postTo(roomId, 'pause', { paused }),
  setCap: (roomId: string, capUsd: number) =>
    postTo(roomId, 'budget', { roomBudgetCapUsd: capUsd }),

  /** Resolves to the name of whoever took the brief; null while nobody has. */
  async briefConcierge(roomId: string): Promise<string | null> {
    return nonEmptyText((await postTo(roomId, 'concierge/request')).acceptedBy);
  },

  presence: (roomId: string, tabId: string) => post(`${rooms}/presence`, { roomId, tabId }),

  async directory(query: string): Promise<DirectoryEntry[]> {
    const body = await sharingFetch(`${rooms}/directory?q=${part(query)}`);
    rememberWorkspace(body);
    return collect(body.items, normalizeDirectoryEntry);
  },
};

/** Where a file of a message is read, by its place among them. */
export const roomFilePath = (roomId: string, messageId: string, index: number) =>
  `${rooms}/${part(roomId)}/messages/${part(messageId)}/files/${index}`;

export const roomEventsPath = (roomId: string) => `${rooms}/${part(roomId)}/events`;
