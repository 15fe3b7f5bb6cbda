import { newId, newToken } from '../../base/ids';
import type { Workspace } from '../../context';
import { askBotFromCall, type SpokenAnswer, toSpokenAnswer } from './callRequests';
import type { CallTarget } from './liveCalls';

interface Command {
  type?: 'close';
  kind?: 'speech';
  content?: string;
  delegationId?: string;
}

export interface RelayAnswer {
  commands: Command[];
  closed: boolean;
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

const NOTHING_ASKED: SpokenAnswer = {
  content: '(Nothing was asked yet. Ask the user what they need.)',
  waitsForUser: false,
};

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/**
 * The engine's part in a call between the page and a voice agent. It receives the transcript from
 * the page, passes requests to the bot, and returns what the agent must say.
 */
export class CallRelay {
  readonly sessionId = newId();
  readonly token = newToken();
  isAwaiting = false;
  private commands: Command[] = [];
  private isClosed = false;
  /** The number of events received so far. The page sends events again if the response was lost. */
  private receivedEvents = 0;
  private phrases: string[] = [];
  private lastAnswer: Promise<SpokenAnswer> | null = null;
  private pendingRequests = 0;
  private wake = () => {};
  private silenceTimer: NodeJS.Timeout | undefined;
  private pageTimer: NodeJS.Timeout | undefined;

  constructor(
    private readonly w: Workspace,
    private readonly target: CallTarget,
    private readonly listener: RelayListener,
  ) {
    this.restartSilenceTimer();
    this.restartPageTimer();
  }

  /**
   * Handles new events from the page. `from` is the number of events that the page has sent
   * before.
   */
  receiveEvents(events: readonly Record<string, unknown>[], from: number): RelayAnswer {
    this.restartPageTimer();
    const fresh = events.slice(Math.max(0, this.receivedEvents - from));
    this.receivedEvents = Math.max(this.receivedEvents, from + events.length);
    for (const event of fresh) this.handleEvent(event);
    return this.answer();
  }

  /** Waits until there is a command for the agent (long polling). */
  async waitForCommands(page: AbortSignal): Promise<RelayAnswer> {
    this.restartPageTimer();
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
    // The page would not receive the commands, so they stay for its next request.
    return page.aborted ? { commands: [], closed: this.isClosed } : this.answer();
  }

  /**
   * Reads an answer aloud. While a request from the call waits for its answer, other answers are
   * not read.
   */
  readAloud(answer: string): void {
    if (this.pendingRequests > 0) return;
    this.speak(toSpokenAnswer(this.w, this.target.threadId, answer));
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.silenceTimer);
    clearTimeout(this.pageTimer);
    this.sendCommand({ type: 'close' });
  }

  private answer(): RelayAnswer {
    return { commands: this.commands.splice(0), closed: this.isClosed };
  }

  private sendCommand(command: Command): void {
    this.commands.push(command);
    this.wake();
  }

  private handleEvent({ type, text, id }: Record<string, unknown>): void {
    this.restartSilenceTimer();
    if (type === 'heard') this.phrases = [...this.phrases, textOf(text)].slice(-MAX_PHRASES);
    else if (type === 'delegate') void this.delegate(textOf(id));
    else if (type === 'ended') this.listener.onEnd();
  }

  /** If the agent delegates again and the user has said nothing new, it gets the same answer. */
  private async delegate(id: string): Promise<void> {
    const text = this.phrases.splice(0).filter(Boolean).join('\n');
    if (text)
      this.lastAnswer = askBotFromCall(this.w, this.target, text, `live-${this.sessionId}-${id}`);
    this.pendingRequests += 1;
    const spoken = await (this.lastAnswer ?? NOTHING_ASKED);
    this.pendingRequests -= 1;
    if (!this.isClosed) this.speak(spoken, id);
  }

  private speak({ content, waitsForUser }: SpokenAnswer, delegationId?: string): void {
    this.isAwaiting = waitsForUser;
    this.sendCommand({ kind: 'speech', content, delegationId });
  }

  private restartSilenceTimer(): void {
    clearTimeout(this.silenceTimer);
    this.silenceTimer = setTimeout(() => {
      // The user may wait in silence while the bot works.
      if (this.pendingRequests > 0) this.restartSilenceTimer();
      else this.listener.onEnd();
    }, this.listener.idleMs).unref();
  }

  private restartPageTimer(): void {
    clearTimeout(this.pageTimer);
    this.pageTimer = setTimeout(this.listener.onEnd, PAGE_TIMEOUT_MS).unref();
  }
}
