export type RoomKind = 'private' | 'project_group' | 'client_room';
export type RoomPreset = 'family' | 'team' | 'client';
export type RoomTurnState = 'queued' | 'working' | 'awaiting_owner' | 'done' | 'failed' | 'stopped';
export type RoomAuthorKind = 'person' | 'bot' | 'concierge' | 'system';
export type RoomPayer = 'room' | 'bot_owner';
export type RoomInviteTtl = '24h' | '7d' | '30d';

export interface RoomPerson {
  id: string;
  name: string;
  role: string | null;
  online: boolean;
  /** Has this room open now. */
  viewing: boolean;
  isMe: boolean;
}

export interface RoomBot {
  id: string;
  /** With its leading "@". */
  handle: string;
  name: string;
  ownerName: string | null;
  payer: RoomPayer;
  status: string;
  spentUsd: number | null;
  /** Nobody knows the price of some of its answers. */
  hasUnpriced?: boolean;
  tools: string[];
}

export interface RoomBudget {
  /** Null for no limit. */
  capUsd: number | null;
  usedUsd: number;
  /** Answers came from an own server, whose price nobody knows. */
  hasUncounted?: boolean;
  /** Somebody charges for answers, and nobody knows how much. With a limit they count as the dearest ones. */
  hasUnpriced?: boolean;
  paused: boolean;
  exhausted: boolean;
}

export interface RoomActiveTurn {
  turnId: string;
  state: RoomTurnState;
  byMe: boolean;
}

export interface RoomInvite {
  id: string;
  url: string;
  code: string | null;
  ttl: RoomInviteTtl;
  expiresAt: number | null;
  /** Set for a link that is switched off. */
  revokedAt: number | null;
  /** To whom it was sent, if it is for one person. */
  email: string | null;
  /** Names of people who were put out, and whom it does not let in again. */
  shutFor: string[];
}

/** What a bot proposes to keep in the memory of the project. */
export interface RoomLearning {
  id: string;
  text: string;
}

export interface RoomDecision {
  approvalId: string;
  /** A "tool" belongs to somebody, who alone decides; the rest is up to the room's admins too. */
  kind: string;
  amountUsd: number | null;
  recipient: string | null;
  sources: string[];
  /** The person whose yes is needed. */
  ownerName: string | null;
  /** Sent back with the decision. */
  operationHash: string | null;
}

export interface RoomFile {
  name: string;
  isPicture: boolean;
}

export interface RoomMessage {
  id: string;
  /** The place in the room. */
  seqNo: number;
  at: number;
  authorKind: RoomAuthorKind;
  /** Of a bot its handle. */
  authorName: string;
  authorId: string | null;
  text: string;
  files: RoomFile[];
  turnId: string | null;
  turnState: RoomTurnState | null;
  stoppedBy: string | null;
  /** Who comes next while this turn waits. */
  nextName: string | null;
  /** The engine's words for who pays. */
  payerLabel: string | null;
  decision: RoomDecision | null;
  savedToMemory: boolean;
  memoryId: string | null;
  /** The viewer's own decision; only the client knows it. */
  decided?: 'approved' | 'declined';
}

/** What the engine says of a message that was just sent. */
export interface SentRoomMessage {
  seqNo: number;
  message: RoomMessage | null;
  /** The turn of the bot that answers. */
  turn: {
    id: string;
    isWorking: boolean;
    botName: string | null;
    nextName: string | null;
    payerLabel: string | null;
  } | null;
}

export interface Room {
  workspaceId: string | null;
  id: string;
  title: string;
  kind: RoomKind;
  runtime: 'byo_vps' | 'cloud';
  expiresAt: number | null;
  people: RoomPerson[];
  bots: RoomBot[];
  budget: RoomBudget;
  unreadCount: number;
  missedCount: number;
  /** The place up to which the viewer has read. */
  readTo: number | null;
  activeTurn: RoomActiveTurn | null;
  messages: RoomMessage[];
  invites: RoomInvite[];
  learnings: RoomLearning[];
  isAdmin: boolean;
  /** Keys of interface texts, or plain texts. */
  rights: string[];
  /** Null where no concierge can be called. */
  concierge: { requested: boolean; acceptedBy: string | null } | null;
  /** What others had written since the viewer was there before begins with this message; only the client
   * knows it. */
  firstNewId?: string | null;
  /** The viewer was put out while the room was open; only the client knows it. */
  accessRevoked?: boolean;
}

export interface DirectoryEntry {
  kind: string;
  id: string;
  name: string;
  handle: string | null;
  ownerName: string | null;
  ownerIsMe: boolean;
  /** A second line. */
  sub: string | null;
  /** Only of somebody who is invited by e-mail. */
  email?: string;
}
