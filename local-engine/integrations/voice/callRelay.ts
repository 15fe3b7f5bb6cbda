import { ApiError } from '../../base/http/apiError';
import { newToken } from '../../base/ids';
import type { Turn, TurnOutcome } from '../../bot/turn/turn';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { type SentRequest, type SpokenAnswer, sendFromCall, toSpokenAnswer } from './callRequests';
import type { LiveCallRecord } from './liveCalls';

interface Command {
  type?: 'close';
  /** The agent reads out "speech", and keeps "thinking" to itself. */
  kind?: 'speech' | 'thinking';
  content?: string;
  delegationId?: string;
}

export interface RelayAnswer {
  commands: Command[];
  closed: boolean;
  /** The number of commands so far, including these. */
  next: number;
}

/** A request that the agent has delegated to the bot and that waits for the answer. */
interface PendingRequest extends SentRequest {
  delegationId: string;
}

interface RelayListener {
  /** The silence after which the call ends. */
  idleMs: number;
  onEnd: () => void;
}

/** The page cancels its request after 25 seconds. */
const LONG_POLL_MS = 20_000;
/** The page counts as closed if it sends no request for this long. */
const PAGE_TIMEOUT_MS = 120_000;
/**
 * A request may consist of several phrases, so the latest ones are kept until the agent delegates
 * it.
 */
const MAX_PHRASES = 10;
/** How long a slow voice needs for each character. */
const MS_PER_CHARACTER = 100;

const NOTHING_ASKED: SpokenAnswer = {
  content: '(Nothing was asked yet. Ask the user what they need.)',
  waitsForUser: false,
};

const NOT_TAKEN: SpokenAnswer = {
  content: '(The bot could not take this. The user can write it in the chat.)',
  waitsForUser: false,
};
const ANSWERED_TOGETHER = '(Say nothing to this. The next answer covers it too.)';

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/**
 * The engine's part in a call between the page and a voice agent. It receives the transcript from
 * the page, passes requests to the bot, and returns what the agent must say.
 */
export class CallRelay {
  readonly token = newToken();
  isAwaiting = false;
  /** Commands that the page may not have received yet. */
  private commands: Command[] = [];
  private receivedCommands = 0;
  private isClosed = false;
  /** The number of events received so far. The page sends events again if the response was lost. */
  private receivedEvents = 0;
  private phrases: string[] = [];
  private lastAnswer = NOTHING_ASKED;
  private requests: PendingRequest[] = [];
  /** An estimate, because the page reports a speech only when it has ended. */
  private speaksUntil = 0;
  private wake = () => {};
  private silenceTimer: NodeJS.Timeout | undefined;
  private pageTimer: NodeJS.Timeout | undefined;

  constructor(
    private readonly w: Workspace,
    private readonly call: LiveCallRecord,
    private readonly listener: RelayListener,
  ) {
    this.restartSilenceTimer();
    this.restartPageTimer();
  }

  get sessionId(): string {
    return this.call.callId;
  }

  /**
   * Handles new events from the page. `from` is the number of events that the page has sent
   * before, and `received` the number of commands that it has received.
   */
  receiveEvents(
    events: readonly Record<string, unknown>[],
    from: number,
    received?: number,
  ): RelayAnswer {
    this.restartPageTimer();
    this.forgetReceived(received);
    const fresh = events.slice(Math.max(0, this.receivedEvents - from));
    this.receivedEvents = Math.max(this.receivedEvents, from + events.length);
    for (const event of fresh) this.handleEvent(event);
    return this.answer(received);
  }

  /** Waits until there is a command for the agent (long polling). */
  async waitForCommands(page: AbortSignal, received?: number): Promise<RelayAnswer> {
    this.restartPageTimer();
    this.forgetReceived(received);
    this.wake();
    if (this.commands.length === 0 && !this.isClosed) {
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, LONG_POLL_MS);
        this.wake = () => {
          clearTimeout(timer);
          resolve();
        };
        page.addEventListener('abort', this.wake, { once: true });
      });
    }
    // Nobody receives this response, so the commands stay for the next request.
    return this.answer(page.aborted ? this.receivedCommands : received);
  }

  readAloud(text: string): void {
    this.speak(toSpokenAnswer(this.w, this.call.threadId, { state: 'done', text }));
  }

  /**
   * Reads an answer aloud, once, if requests from the call have waited for it. `unread` are the
   * messages that the turn has yet to answer.
   */
  answerRequests(turn: Turn, answer: TurnOutcome, unread: readonly MessageRecord[]): boolean {
    const isAnswered = (request: PendingRequest) =>
      request.turn === turn && !unread.some(({ id }) => id === request.messageId);
    const answered = this.requests.filter(isAnswered);
    const latest = answered.pop();
    if (!latest) return false;
    this.requests = this.requests.filter((request) => !isAnswered(request));
    for (const { delegationId } of answered) {
      this.sendCommand({ kind: 'thinking', content: ANSWERED_TOGETHER, delegationId });
    }
    this.lastAnswer = toSpokenAnswer(this.w, this.call.threadId, answer);
    this.speak(this.lastAnswer, latest.delegationId);
    return true;
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.silenceTimer);
    clearTimeout(this.pageTimer);
    this.sendCommand({ type: 'close' });
  }

  private answer(received: number | undefined): RelayAnswer {
    const commands = [...this.commands];
    const next = this.receivedCommands + commands.length;
    // An older page does not say what it has received.
    if (received === undefined) this.forgetReceived(next);
    return { commands, closed: this.isClosed, next };
  }

  private forgetReceived(received = 0): void {
    const count = Math.min(received - this.receivedCommands, this.commands.length);
    if (count <= 0) return;
    this.commands.splice(0, count);
    this.receivedCommands += count;
  }

  private sendCommand(command: Command): void {
    this.commands.push(command);
    this.wake();
  }

  private handleEvent({ type, text, id }: Record<string, unknown>): void {
    this.restartSilenceTimer();
    if (type === 'heard') this.phrases = [...this.phrases, textOf(text)].slice(-MAX_PHRASES);
    else if (type === 'delegate') this.delegate(textOf(id));
    else if (type === 'ended') this.listener.onEnd();
  }

  /** If the agent delegates again and the user has said nothing new, it gets the same answer. */
  private delegate(delegationId: string): void {
    const text = this.phrases.splice(0).filter(Boolean).join('\n');
    const request = text ? this.sendToBot(text, delegationId) : this.requests.at(-1);
    if (request?.turn) this.requests.push({ ...request, delegationId });
    else this.speak(this.lastAnswer, delegationId);
  }

  private sendToBot(text: string, delegationId: string): SentRequest | undefined {
    try {
      return sendFromCall(this.w, this.call, text, `live-${this.sessionId}-${delegationId}`);
    } catch (error) {
      if (!(error instanceof ApiError)) console.error(error);
      this.lastAnswer = NOT_TAKEN;
      return undefined;
    }
  }

  private speak({ content, waitsForUser }: SpokenAnswer, delegationId?: string): void {
    this.isAwaiting = waitsForUser;
    this.sendCommand({ kind: 'speech', content, delegationId });
    this.speaksUntil = Date.now() + content.length * MS_PER_CHARACTER;
    this.restartSilenceTimer();
  }

  private restartSilenceTimer(): void {
    clearTimeout(this.silenceTimer);
    this.silenceTimer = setTimeout(() => {
      // The user may wait in silence while the bot works.
      const isWaiting = this.requests.length > 0;
      if (isWaiting || Date.now() < this.speaksUntil) this.restartSilenceTimer();
      else this.listener.onEnd();
    }, this.listener.idleMs).unref();
  }

  private restartPageTimer(): void {
    clearTimeout(this.pageTimer);
    this.pageTimer = setTimeout(this.listener.onEnd, PAGE_TIMEOUT_MS).unref();
  }
}
