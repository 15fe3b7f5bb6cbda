import { jsonInit } from '../callApi';
import { newUuid } from '../newUuid';
import {
  asSentText,
  collect,
  isNonBlankText,
  nonEmptyText,
  type RawRecord,
} from '../records/coerce';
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

const roomsPath = '/api/rooms';
const encode = encodeURIComponent;
const DAY_MS = 86_400_000;

export const ROOM_INVITE_TTLS_MS: Record<RoomInviteTtl, number> = {
  '24h': DAY_MS,
  '7d': 7 * DAY_MS,
  '30d': 30 * DAY_MS,
};

const trustTiers: Record<RoomPreset, string> = {
  family: 'family_full',
  team: 'team_office',
  client: 'client_scoped',
};

/** Creates an id for a message, a request or a browser tab. */
export const newRoomClientId = () => `r20a-${newUuid()}`;

const post = (path: string, payload: object = {}): Promise<RawRecord> =>
  sharingFetch(path, {
    ...jsonInit('POST', payload),
    headers: { 'idempotency-key': newRoomClientId() },
  });

const postToRoom = (roomId: string, action: string, payload?: object) =>
  post(`${roomsPath}/${encode(roomId)}/${action}`, payload);

/**
 * The id of the workspace in which new rooms are created. The engine reports it with each list of
 * rooms.
 */
let workspaceId: string | null = null;

const workspaceField = () => (workspaceId === null ? {} : { workspaceId });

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
  /** Null to share the whole chat. */
  startMessageId: string | null;
  /**
   * Whether the engine removes personal data and keys. The page never sends a redacted text
   * itself.
   */
  hidesSecrets: boolean;
  note: string;
  preset: RoomPreset;
  expiresAt: number | null;
  title: string;
}

/** In ms, long enough for a large file. */
const UPLOAD_TIMEOUT = 120_000;

/** Requests for rooms. Each rejects with an EngineError that has a code. */
export const RoomsApi = {
  async list(): Promise<Room[]> {
    const body = await sharingFetch(roomsPath);
    const list = collect(body.rooms ?? body.items, normalizeRoom);
    const roomInWorkspace =
      list.find((room) => room.kind !== 'private' && room.workspaceId) ??
      list.find((room) => room.workspaceId);
    rememberWorkspace({ workspaceId: roomInWorkspace?.workspaceId });
    rememberWorkspace(body);
    return list;
  },

  async get(roomId: string): Promise<Room | null> {
    const body = await sharingFetch(`${roomsPath}/${encode(roomId)}`);
    return normalizeRoom(body.room ?? body);
  },

  /**
   * Returns the messages before a position. With `since`, the list begins at the message with
   * that id.
   */
  async earlier(roomId: string, before: number, since?: string): Promise<RoomMessage[]> {
    const wanted = `before=${before}&limit=200${since ? `&since=${encode(since)}` : ''}`;
    const body = await sharingFetch(`${roomsPath}/${encode(roomId)}/messages?${wanted}`);
    return collect(body.messages, normalizeRoomMessage);
  },

  async create({ title, preset, capUsd }: RoomDraft): Promise<Room | null> {
    const body = await post(roomsPath, {
      title,
      trustTier: trustTiers[preset],
      kind: preset === 'client' ? 'client_portal' : 'project_group',
      routingMode: 'smart_role',
      roomBudgetCapUsd: capUsd,
      humans: [],
      bots: [],
      ...workspaceField(),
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
      ...workspaceField(),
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
  ) => postToRoom(roomId, 'participants', { kind, id, ...(kind === 'bot' && { payer }) }),
  /** Sends an invitation by mail. Returns the invitation link if the engine cannot send mail. */
  async inviteByEmail(roomId: string, { id, email }: DirectoryEntry): Promise<string | null> {
    const body = await postToRoom(roomId, 'participants', { kind: 'person', id, email });
    const link = nonEmptyText(body.inviteUrl);
    return link && absoluteUrl(link);
  },
  revokeParticipant: (roomId: string, id: string) =>
    postToRoom(roomId, `participants/${encode(id)}/revoke`),

  /**
   * Returns null if the engine has already shown the link, because it shows each link only once.
   */
  async createInvite(roomId: string, ttl: RoomInviteTtl): Promise<RoomInvite | null> {
    const expiresAt = Date.now() + ROOM_INVITE_TTLS_MS[ttl];
    const body = await postToRoom(roomId, 'invites', {
      ttl,
      expiresAt,
      audienceScope: 'room_only',
    });
    if (body.secretNotReissued === true) return null;
    return normalizeRoomInvite({ expiresAt, ...body, ttl, revokedAt: null });
  },
  revokeInvite: (roomId: string, id: string) => postToRoom(roomId, `invites/${encode(id)}/revoke`),

  /** Safe to repeat: the engine stores only one message for each `clientMessageId`. */
  async send(
    roomId: string,
    text: string,
    mentions: string[],
    clientMessageId: string,
    /** Paths of files that were uploaded for the message. */
    files: string[] = [],
  ): Promise<SentRoomMessage> {
    const named = files.length > 0 && { files };
    return normalizeSentMessage(
      await postToRoom(roomId, 'messages', { text, mentions, clientMessageId, ...named }),
    );
  },
  /** Uploads a file to the room. Returns the path by which a message refers to it. */
  async upload(roomId: string, file: File, uploadId: string): Promise<string> {
    const { path } = await sharingFetch(
      `${roomsPath}/${encode(roomId)}/files?name=${encode(file.name)}&uploadId=${encode(uploadId)}`,
      {
        method: 'POST',
        body: file,
        headers: { 'content-type': file.type || 'application/octet-stream' },
      },
      UPLOAD_TIMEOUT,
    );
    return asSentText(path);
  },
  read: (roomId: string, lastReadSeq: number) => postToRoom(roomId, 'read', { lastReadSeq }),
  async catchUp(roomId: string) {
    const { summary, lines } = await postToRoom(roomId, 'catchup');
    return {
      summary: nonEmptyText(summary),
      lines: collect(lines, (line) => (isNonBlankText(line) ? line : null)),
    };
  },

  stop: (roomId: string, turnId: string) => postToRoom(roomId, `turns/${encode(turnId)}/stop`),
  retry: (roomId: string, turnId: string) => postToRoom(roomId, `turns/${encode(turnId)}/retry`),
  decide: (
    roomId: string,
    turnId: string,
    { approvalId, operationHash }: RoomDecision,
    decision: 'approved' | 'declined',
  ) =>
    postToRoom(roomId, `turns/${encode(turnId)}/c9`, {
      approvalId,
      decision,
      ...(operationHash && { operationHash }),
    }),

  /** Returns the id of the new memory entry. */
  async saveMemory(roomId: string, messageId: string): Promise<string | null> {
    const body = await postToRoom(roomId, 'memory', { messageId });
    return nonEmptyText(body.id) ?? nonEmptyText(body.memoryId);
  },
  revokeMemory: (roomId: string, id: string) => postToRoom(roomId, `memory/${encode(id)}/revoke`),
  reviewLearning: (roomId: string, id: string, decision: 'approve' | 'reject') =>
    postToRoom(roomId, `memory/${encode(id)}/review`, { decision }),

  requestTopUp: (roomId: string) => postToRoom(roomId, 'topup-request'),
  pause: (roomId: string, paused: boolean) => postToRoom(roomId, 'pause', { paused }),
  setCap: (roomId: string, capUsd: number) =>
    postToRoom(roomId, 'budget', { roomBudgetCapUsd: capUsd }),

  /**
   * Asks the concierge service for a person who helps in the room. Returns the name of that
   * person, or null if the request has not been accepted yet.
   */
  async briefConcierge(roomId: string): Promise<string | null> {
    return nonEmptyText((await postToRoom(roomId, 'concierge/request')).acceptedBy);
  },

  presence: (roomId: string, tabId: string) => post(`${roomsPath}/presence`, { roomId, tabId }),

  async directory(query: string): Promise<DirectoryEntry[]> {
    const body = await sharingFetch(`${roomsPath}/directory?q=${encode(query)}`);
    rememberWorkspace(body);
    return collect(body.items, normalizeDirectoryEntry);
  },
};

/** `index` is the position of the file in the message. */
export const roomFilePath = (roomId: string, messageId: string, index: number) =>
  `${roomsPath}/${encode(roomId)}/messages/${encode(messageId)}/files/${index}`;

export const roomEventsPath = (roomId: string) => `${roomsPath}/${encode(roomId)}/events`;
