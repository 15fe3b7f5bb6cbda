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
  /** The person has this room open now. */
  viewing: boolean;
  isMe: boolean;
}

export interface RoomBot {
  id: string;
  /** Includes the leading "@". */
  handle: string;
  name: string;
  ownerName: string | null;
  payer: RoomPayer;
  status: string;
  spentUsd: number | null;
  /** The price of some answers is unknown. */
  hasUnpriced?: boolean;
  tools: string[];
}

export interface RoomBudget {
  /** Null means no limit. */
  capUsd: number | null;
  usedUsd: number;
  /** Some answers came from a private model server, whose price is unknown. */
  hasUncounted?: boolean;
  /**
   * Some answers are charged at an unknown price. If the room has a limit, they count as much as
   * the most expensive ones.
   */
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
  /** Set if the link is disabled. */
  revokedAt: number | null;
  /** The recipient, if the invite is for one person. */
  email: string | null;
  /** Names of people who were removed from the room and cannot use this link again. */
  shutFor: string[];
}

/** Something that a bot suggests storing in the memory of the project. */
export interface RoomLearning {
  id: string;
  text: string;
}

export interface RoomDecision {
  approvalId: string;
  /**
   * What has to be decided. If it is a "tool", only the owner of the tool can decide. Room admins
   * can decide about all other kinds too.
   */
  kind: string;
  amountUsd: number | null;
  recipient: string | null;
  sources: string[];
  /** The person who has to approve. */
  ownerName: string | null;
  /** Has to be sent back with the decision. */
  operationHash: string | null;
}

export interface RoomFile {
  name: string;
  isPicture: boolean;
}

export interface RoomMessage {
  id: string;
  /** Position of the message in the room. */
  seqNo: number;
  at: number;
  authorKind: RoomAuthorKind;
  /** The name of the author. Bots have their handle here. */
  authorName: string;
  authorId: string | null;
  /** The id under which the author's client has sent the message. */
  clientMessageId: string | null;
  text: string;
  files: RoomFile[];
  turnId: string | null;
  turnState: RoomTurnState | null;
  stoppedBy: string | null;
  /** While this turn waits, the name of the bot that is next in the queue. */
  nextName: string | null;
  /** The engine's text about who pays. */
  payerLabel: string | null;
  decision: RoomDecision | null;
  savedToMemory: boolean;
  memoryId: string | null;
  /** The current user's decision. Set only by the client. */
  decided?: 'approved' | 'declined';
}

/** The engine's response to a message that was just sent. */
export interface SentRoomMessage {
  seqNo: number;
  message: RoomMessage | null;
  /** The turn of the bot that answers the message. */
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
  /** Position of the last message that the current user has read. */
  readTo: number | null;
  activeTurn: RoomActiveTurn | null;
  messages: RoomMessage[];
  invites: RoomInvite[];
  learnings: RoomLearning[];
  isAdmin: boolean;
  /** Translation keys or plain texts. */
  rights: string[];
  /**
   * The state of the request for a person from the concierge service. Null if the service is not
   * available.
   */
  concierge: { requested: boolean; acceptedBy: string | null } | null;
  /**
   * The first message that others wrote since the current user's last visit. Set only by the
   * client.
   */
  firstNewId?: string | null;
  /** The current user was removed while the room was open. Set only by the client. */
  accessRevoked?: boolean;
}

export interface DirectoryEntry {
  kind: string;
  id: string;
  name: string;
  handle: string | null;
  ownerName: string | null;
  ownerIsMe: boolean;
  /** A second line of text. */
  sub: string | null;
  /** Only for a person who is invited by email. */
  email?: string;
}
