import type { ToolCallPart } from 'ai';
import type { Attachment, Handoff } from '../src/engine/records/types';
import type { CardText, TranslatableText } from './base/texts/translatableText';

/**
 * The records in the form in which they are stored and sent to the client. JSON leaves out absent
 * fields.
 */

export type {
  Attachment as AttachmentRecord,
  Handoff as HandoffRecord,
  ModelSelection,
} from '../src/engine/records/types';

export interface CardRecord {
  title: string;
  subtitle?: string;
  /**
   * The untranslated parts of title and subtitle; absent if the card is the same for every
   * reader.
   */
  words?: CardText;
  options?: string[];
  requestId?: string;
  requestType?: 'permission' | 'question';
  tool?: string;
  allowKey?: string;
  /** Describes what `allowKey` allows the bot to do without asking. */
  allowScope?: string;
  allowSession?: boolean;
  answered?: string;
  answeredText?: string;
  /** The answer is the user's message below the card, which they may have edited since. */
  answeredInChat?: boolean;
  /** How long the user's approval holds. */
  allowedFor?: 'once' | 'here' | 'always';
  /** The ids of the bots that have given the task. A lasting permission holds for them too. */
  alsoFor?: string[];
  /** The ids of the bots to which "always" on this card has given a permission that they lacked. */
  newlyAllowed?: string[] | undefined;
  dismissed?: boolean;
  stopped?: boolean;
  autoApplied?: boolean;
  undone?: boolean;
  undoneAt?: number;
  /** The message with the step that has made this change, if it is not the card itself. */
  stepId?: string;
  /** The content of the proposed change, under a name such as `routineRequest`. */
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
  /** The user did not sign in, but lets the bot use a saved login. */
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

/**
 * A change to the data of a connected service. It waits for the user's approval, or contains the
 * result.
 */
export interface MutationPart {
  intentId: string;
  state: string;
  /** The result as the bot reads it. */
  outcome?: string;
}

type ProviderOptions = ToolCallPart['providerOptions'];

/**
 * The reasoning of a model before a tool call. The provider wants it back with the next request.
 */
export interface ModelReasoning {
  /** The model that produced the reasoning. No other model can read it. */
  model: string;
  /**
   * The id of the response that contained the call. All calls of one response are sent back
   * together.
   */
  answer: string;
  reasoning?: { text: string; options?: ProviderOptions }[];
  /** Signatures of the provider for the call itself. */
  options?: ProviderOptions;
}

export interface ToolCall {
  id: string;
  name: string;
  input: Record<string, unknown>;
  /** A hash of what a call in the browser does. Its input only refers to the page of that moment. */
  act?: string | undefined;
  /** Never sent to the client. */
  thought?: ModelReasoning;
}

/** The part of a longer text that a result contains. The whole text is in a file. */
export interface TextPart {
  name: string;
  from: number;
  length: number;
  /** Where the file is, if it does not belong to the conversation. */
  path?: string;
}

interface ToldNews {
  /** The id of the last deed that the bot knew then. */
  upTo: string;
  before?: string;
  after?: string;
}

/** The optional fields of a message. */
export interface MessageParts {
  kind?: string;
  sendId?: string;
  /**
   * The account of the person who wrote the message; absent for the owner of the workspace and
   * for bots. In a room it can also be the bot.
   */
  authorId?: string;
  itemId?: string;
  turnId?: string;
  replyToId?: string;
  helperIntro?: boolean;
  /**
   * The original author of a copied message. If a backup restored it, the text may have been
   * changed.
   */
  from?: { name: string; isRestored?: true };
  attachments?: Attachment[];
  card?: CardRecord;
  /**
   * What the card asks about, as the page shows it. It belongs to the card: only who reads the card gets
   * it, as one more attachment.
   */
  cardPicture?: Attachment | undefined;
  widget?: WidgetRecord;
  /** The user has submitted this in a form of the bot, which has written a part of it. */
  isForm?: boolean;
  /** The untranslated parts of the text; absent if the text is the same for every reader. */
  wording?: TranslatableText;
  html?: { html: string; title?: string; height?: number };
  secret?: SecretRecord;
  signIn?: SignInRecord;
  mutation?: MutationPart;
  reasoning?: string;
  /** The beginning of the text, if the engine wrote it and not the model. */
  notice?: string;
  turnTerminal?: boolean;
  turnCompletedAt?: number;
  turnSucceeded?: boolean;
  /** The turn did not start or did not continue because a spending cap was reached. */
  stoppedByCap?: boolean;
  /** Why the lent bot is unavailable, for now or for good. */
  loanCode?: string | undefined;
  reactions?: { emoji: string; by: string; at: number }[];
  automation?: boolean;
  /** The thread of the run that has left this reminder. */
  runThreadId?: string;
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
    /** Pictures that are shown only to the model. */
    pictures?: Attachment[];
  };
  /** The model's tool call that this message answers or asks about. */
  call?: ToolCall;
  /** Further tool calls of the same response. They wait for the user's decision. */
  callsBehind?: ToolCall[];
  /** The deeds that are news at this message, by the id of the bot that reads them. */
  told?: Record<string, ToldNews>;
  /** The turn that continued after the user's answer, if nothing was said in between. */
  heardBy?: string | undefined;
  /** In a copied chat: the id of the first original of this message. */
  copyOf?: string;
  /** The last deed that had done the same when the bot asked for it here. */
  knownDeed?: string | undefined;
  /** Set on a message that the user has had answered again: when its first version was sent. */
  firstAskedAt?: number;
  digest?: Record<string, unknown>;
  /** The practice bot wrote this message. */
  isPractice?: true;
  /** A model wrote this message in a conversation that was copied here. */
  saidByModel?: true;
  /**
   * The id of a user message that arrived while the bot wrote this one, and still needs an
   * answer.
   */
  saidBefore?: string;
  /** The message completes the answer to all that was said before the message in `saidBefore`. */
  answersEarlier?: true;
  /** A request that the owner of a lent resource decides. The card is shown after the decision. */
  ownerAsked?: { wishId: string; card: CardRecord };
  /** The id of the entry in the room's memory that was created from this message. */
  memoryId?: string;
  /** The problem, if the main bot reports a failure. */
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

/** One event of the event stream. */
export type Frame =
  | {
      kind: 'message' | 'message.patch';
      threadId: string;
      message: MessageRecord;
      /** The page must reload the thread, because this message does not contain everything. */
      reread?: true;
    }
  | { kind: 'bot'; bot: Record<string, unknown>; tasksPartial: boolean }
  /** The inbox has changed for at least one person. */
  | { kind: 'inbox' }
  | { kind: 'bot.queued'; queues: Record<string, unknown[]> }
  | { kind: 'routine'; routine: Record<string, unknown> }
  | { kind: 'routine.deleted'; routineId: string }
  | { kind: 'routine.run'; run: Record<string, unknown> }
  /** A device was added, confirmed or removed. */
  | { kind: 'devices' }
  /** The list of sign-in codes that the owner has to pass on has changed. */
  | { kind: 'codesToPassOn' }
  /** A model connection was added, changed or removed, or its status has changed. */
  | { kind: 'instances' }
  | { kind: 'runtime'; event: RuntimeRecord }
  /** An event of a room, sent to its pages under this name. */
  | { kind: 'room'; name: string; data: Record<string, unknown> };
