import { newId, newToken } from '../../base/ids';
import type { Workspace } from '../../context';
import type { CallTarget } from './liveCalls';
import { askBot, putInSpeech, type Spoken } from './relayWork';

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

interface Listener {
  /** How long nobody may say anything before the call ends. */
  idleMs: number;
  onOver: () => void;
}

/** The page gives up after 25 seconds. */
const HOLD_MS = 20_000;
/** A page that has not asked for so long is no longer there. */
const GONE_MS = 120_000;
/** What was said before the agent hands a request over may belong to it. */
const MOST_PHRASES = 10;

const NOTHING_ASKED: Spoken = {
  content: '(Nothing was asked yet. Ask the user what they need.)',
  waitsForUser: false,
};

const textOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');

/** The engine's part in a call that the page holds with a voice agent: it hears what is said, gives
 * the bot its work, and tells the agent what to say. */
export class RelayLine {
  readonly sessionId = newId();
  readonly token = newToken();
  isAwaiting = false;
  private commands: Command[] = [];
  private isClosed = false;
  /** How many events were heard; the page repeats those whose answer got lost. */
  private heard = 0;
  private phrases: string[] = [];
  private work: Promise<Spoken> | null = null;
  private waiting = 0;
  private wake = () => {};
  private silence: NodeJS.Timeout | undefined;
  private absence: NodeJS.Timeout | undefined;

  constructor(
    private readonly w: Workspace,
    private readonly target: CallTarget,
    private readonly listener: Listener,
  ) {
    this.noteSpeech();
    this.notePage();
  }

  /** Takes what has happened in the call; `from` says how many events the page has told before. */
  take(events: readonly Record<string, unknown>[], from: number): RelayAnswer {
    this.notePage();
    const fresh = events.slice(Math.max(0, this.heard - from));
    this.heard = Math.max(this.heard, from + events.length);
    for (const event of fresh) this.hear(event);
    return this.answer();
  }

  /** Waits until there is something for the agent. */
  async wait(page: AbortSignal): Promise<RelayAnswer> {
    this.notePage();
    this.wake();
    if (this.commands.length === 0 && !this.isClosed) {
      await new Promise<void>((resolve) => {
        const timer = setTimeout(resolve, HOLD_MS);
        this.wake = () => {
          clearTimeout(timer);
          resolve();
        };
        page.addEventListener('abort', this.wake, { once: true });
      });
    }
    // Nobody would read it.
    return page.aborted ? { commands: [], closed: this.isClosed } : this.answer();
  }

  /** Has an answer read out that nobody in the call has asked for. */
  say(answer: string): void {
    if (this.waiting > 0) return;
    this.speak(putInSpeech(this.w, this.target.threadId, answer));
  }

  close(): void {
    this.isClosed = true;
    clearTimeout(this.silence);
    clearTimeout(this.absence);
    this.tell({ type: 'close' });
  }

  private answer(): RelayAnswer {
    return { commands: this.commands.splice(0), closed: this.isClosed };
  }

  private tell(command: Command): void {
    this.commands.push(command);
    this.wake();
  }

  private hear({ type, text, id }: Record<string, unknown>): void {
    this.noteSpeech();
    if (type === 'heard') this.phrases = [...this.phrases, textOf(text)].slice(-MOST_PHRASES);
    else if (type === 'delegate') void this.delegate(textOf(id));
    else if (type === 'ended') this.listener.onOver();
  }

  /** An agent that asks again without a new word from the user gets the same answer. */
  private async delegate(id: string): Promise<void> {
    const text = this.phrases.splice(0).filter(Boolean).join('\n');
    if (text) this.work = askBot(this.w, this.target, text, `live-${this.sessionId}-${id}`);
    this.waiting += 1;
    const spoken = await (this.work ?? NOTHING_ASKED);
    this.waiting -= 1;
    if (!this.isClosed) this.speak(spoken, id);
  }

  private speak({ content, waitsForUser }: Spoken, delegationId?: string): void {
    this.isAwaiting = waitsForUser;
    this.tell({ kind: 'speech', content, delegationId });
  }

  private noteSpeech(): void {
    clearTimeout(this.silence);
    this.silence = setTimeout(() => {
      // While the bot works, the user may well wait in silence.
      if (this.waiting > 0) this.noteSpeech();
      else this.listener.onOver();
    }, this.listener.idleMs).unref();
  }

  private notePage(): void {
    clearTimeout(this.absence);
    this.absence = setTimeout(this.listener.onOver, GONE_MS).unref();
  }
}
