import type { ToolCallPart } from 'ai';
import type { Attachment, Handoff } from '../src/engine/records/types';
import type { CardWords, Wording } from './base/words/wording';

/** The records as they travel to the client. Absent fields are left out of the JSON. */

export type {
  Attachment as AttachmentRecord,
  Handoff as HandoffRecord,
  ModelSelection,
} from '../src/engine/records/types';

export interface CardRecord {
  title: string;
  subtitle?: string;
  /** What the engine made both of; absent where they are the same for every reader. */
  words?: CardWords;
  options?: string[];
  requestId?: string;
  requestType?: 'permission' | 'question';
  tool?: string;
  allowKey?: string;
  /** What the bot may do without asking once its key is allowed. */
  allowScope?: string;
  allowSession?: boolean;
  answered?: string;
  answeredText?: string;
  /** How far a yes reaches. */
  allowedFor?: 'once' | 'here' | 'always';
  dismissed?: boolean;
  stopped?: boolean;
  autoApplied?: boolean;
  undone?: boolean;
  /** What the change consists of, under a name such as `routineRequest`. */
  [change: string]: unknown;
}

export interface SecretRecord {
  target: string;
  label?: string;
  description?: string;
  placeholder?: string;
  savedAt?: number;
  provided?: boolean;
  dismissed?: boolean;
  stopped?: boolean;
  resumed?: boolean;
}

export interface SignInRecord {
  site?: string;
  reason?: string;
  need?: string;
  done?: boolean;
  /** The user has not signed in, but lets the bot use a saved login. */
  usesLogin?: boolean;
  cancelled?: boolean;
  stopped?: boolean;
  answeredInChat?: boolean;
}

export interface WidgetRecord {
  root: Record<string, unknown>;
  rev?: number;
  settled?: Record<string, unknown>;
}

/** A change at a service that waits for the user, or what came of it. */
export interface MutationPart {
  intentId: string;
  state: string;
  /** What the bot is told about it. */
  outcome?: string;
}

type SignedBy = ToolCallPart['providerOptions'];

/** What a model has thought before it called a tool, and wants to read again. */
export interface Thought {
  /** Who has thought it: no other model understands it. */
  model: string;
  /** The answer with the call; all calls of one answer go back together. */
  answer: string;
  reasoning?: { text: string; options?: SignedBy }[];
  /** What its maker has signed the call itself with. */
  options?: SignedBy;
}

export interface ToolCall {
  id: string;
  name: string;
  input: Record<string, unknown>;
  /** Stays in the engine. */
  thought?: Thought;
}

/** Which part of a longer text a result is; the whole is a file. */
export interface TextPart {
  name: string;
  from: number;
  length: number;
  /** Where the whole lies, if it is no file of the conversation. */
  path?: string;
}

/** What a message may carry besides its text. */
export interface MessageParts {
  kind?: string;
  sendId?: string;
  /** The account of the person who wrote it; absent for the owner of the home, and for bots. In a room
   * it may also be the bot. */
  authorId?: string;
  itemId?: string;
  turnId?: string;
  replyToId?: string;
  helperIntro?: boolean;
  /** Who has said it elsewhere. What a backup brings back may have been changed. */
  from?: { name: string; isRestored?: true };
  attachments?: Attachment[];
  card?: CardRecord;
  widget?: WidgetRecord;
  /** What the engine made the text of; absent where it is the same for every reader. */
  wording?: Wording;
  html?: { html: string; title?: string; height?: number };
  secret?: SecretRecord;
  signIn?: SignInRecord;
  mutation?: MutationPart;
  reasoning?: string;
  /** The beginning of the text, where the engine speaks and not the model. */
  notice?: string;
  turnTerminal?: boolean;
  turnCompletedAt?: number;
  turnSucceeded?: boolean;
  /** The turn did not begin or did not go on, because a spending cap is used up. */
  stoppedByCap?: boolean;
  /** Why the bot is lent no longer, or not at this moment. */
  loanCode?: string | undefined;
  reactions?: { emoji: string; by: string; at: number }[];
  automation?: boolean;
  handoff?: Handoff;
  threadRef?: { botId: string; threadId: string; title: string };
  comm?: { groupId: string; threadId?: string; withBotId: string; withName: string };
  roomRequest?: { id: string; phase: 'request' | 'result' };
  tool?: {
    name: string;
    label?: string;
    ok?: boolean;
    output?: string;
    summary?: string;
    part?: TextPart;
    /** Pictures that only the model is shown. */
    pictures?: Attachment[];
  };
  /** The call of a model that this message answers or asks about. */
  call?: ToolCall;
  /** The calls of the same answer that wait until the user has decided. */
  callsBehind?: ToolCall[];
  digest?: Record<string, unknown>;
  /** The bot without a model has said this. */
  isPractice?: true;
  /** A model has said this in a conversation that was copied here. */
  saidByModel?: true;
  /** A message of the user that came while this was written, and is still to be answered. */
  saidBefore?: string;
  /** Somebody else decides about this: the owner of what it needs. The card appears with the answer. */
  ownerAsked?: { wishId: string; card: CardRecord };
  /** Under which id the memory of the room keeps it. */
  memoryId?: string;
  /** What is wrong, where the main bot tells of a failure. */
  incident?: string;
}

export interface MessageRecord extends MessageParts {
  id: string;
  role: 'user' | 'bot';
  kind: string;
  text: string;
  at: number;
  parentId: string | null;
}

export interface RuntimeRecord {
  eventId: string;
  type: string;
  threadId: string;
  turnId?: string;
  itemId?: string;
  itemType?: string;
  title?: string;
  status?: 'running' | 'success' | 'error' | 'cancelled';
  detail?: string;
  delta?: string;
  text?: string;
  streamKind?: 'assistant_text' | 'reasoning_text';
  terminal?: boolean;
  startedAt?: number;
  endedAt?: number;
}

/** One event of the stream. */
export type Frame =
  | {
      kind: 'message' | 'message.patch';
      threadId: string;
      message: MessageRecord;
      /** The page has to read the thread again: this message does not say all. */
      reread?: true;
    }
  | { kind: 'bot'; bot: Record<string, unknown>; tasksPartial: boolean }
  /** The inbox has changed for somebody. */
  | { kind: 'inbox' }
  | { kind: 'bot.queued'; queues: Record<string, unknown[]> }
  | { kind: 'routine'; routine: Record<string, unknown> }
  | { kind: 'routine.deleted'; routineId: string }
  | { kind: 'routine.run'; run: Record<string, unknown> }
  /** One has come, was trusted or is gone. */
  | { kind: 'devices' }
  /** Somebody waits for a code that the owner passes on, or no longer does. */
  | { kind: 'codesToPassOn' }
  /** A place with models was connected, changed or removed, or answers differently. */
  | { kind: 'instances' }
  | { kind: 'runtime'; event: RuntimeRecord }
  /** Told in rooms alone, under this name. */
  | { kind: 'room'; name: string; data: Record<string, unknown> };
