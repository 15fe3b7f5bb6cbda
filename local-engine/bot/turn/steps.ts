import type { AttachmentRecord, TextPart, ToolCall } from '../../wire';
import { addDeed, beginDeed } from '../../workspaces/threads/deeds';
import { makeInterruptedCall, type RunningCall } from './interruptedCall';
import { storeLongResult } from './longResult';
import type { Turn } from './turn';
import type { PublishedStep, TurnEvents } from './turnEvents';

export interface StepOptions {
  /** The client has a text for each tool name. */
  name: string;
  detail: string;
  delayMs?: number;
  /** The tool call of the model to which this step belongs. */
  call?: ToolCall;
  /** Whether the call changes something, or runs because the user has approved it. */
  isDeed?: boolean;
  /**
   * An earlier read-only step that runs in parallel. The result of this step is stored after it.
   */
  before?: Promise<unknown> | undefined;
  /** Throws if the step must not start. Nothing else happens between this check and the start. */
  checkStart?: () => void;
  /** Does the work and returns the result for the model. */
  work: () => string | StepResult | Promise<string | StepResult>;
}

export interface StepResult {
  text: string;
  /** Files for the user. */
  attachments?: AttachmentRecord[];
  /** Pictures for the model only. */
  pictures?: AttachmentRecord[];
  /** Set if the text is a part of a file or of a longer result. */
  part?: TextPart;
  /** Describes for the user what was done, without the content that was written or sent. */
  done?: string;
  /**
   * Stores what belongs below the step, such as a card with an Undo button, in the transaction
   * that stores the step. A message that is posted while the step still runs reaches the model
   * before the call that caused it.
   */
  storeBelow?: (stepId: string) => void;
}

const SECOND = 1000;

/** Runs the tool steps of a turn and shows them in the client. */
export class Steps {
  private latest: PublishedStep | null = null;
  private latestName = '';
  private runningCall: RunningCall | null = null;

  constructor(
    private readonly turn: Turn,
    private readonly events: TurnEvents,
  ) {}

  async run(options: StepOptions): Promise<string> {
    const { name, detail, delayMs = 700, call, isDeed = false, before, checkStart, work } = options;
    const { turn } = this;
    const label = `${name} · ${detail}`;
    const step = this.events.startStep(name, detail);
    this.latest = step;
    this.latestName = name;
    const end = async (ok: boolean, output: string, more: Partial<StepResult> = {}) => {
      const { part, pictures, done, attachments = [], storeBelow } = more;
      this.events.endStep(step, ok ? 'success' : 'error', ok ? (done ?? detail) : output);
      if (before) await before.catch(() => {});
      turn.signal.throwIfAborted();
      const noteEnd = () => {
        const { id } = turn.post({
          kind: 'activity',
          text: '',
          tool: { name, label: done ?? label, ok, output, part, pictures },
          turnSucceeded: ok,
          ...(call && { call }),
        });
        if (isDeed) addDeed(turn.w, turn.threadId, id, ok ? 'done' : 'failed');
        if (attachments.length > 0) turn.post({ text: '', attachments });
        storeBelow?.(id);
        this.saveRunningCall(null);
      };
      await turn.persist(() => turn.w.db.transaction(noteEnd));
    };
    try {
      await turn.w.desktops.waitForPerson(turn);
      await turn.pause(delayMs);
      checkStart?.();
      const noteStart = () => call && this.saveRunningCall({ name, label, call, isDeed });
      if (!before) turn.w.db.transaction(noteStart);
      const result = await work();
      const stepResult = typeof result === 'string' ? { text: result } : result;
      const storedResult = await storeLongResult(turn, stepResult, call);
      turn.signal.throwIfAborted();
      await end(true, storedResult.text, storedResult);
      turn.signal.throwIfAborted();
      return storedResult.text;
    } catch (error) {
      if (!turn.signal.aborted) {
        const storedResult = await storeLongResult(turn, { text: String(error) }, call);
        await end(false, storedResult.text, storedResult);
      }
      throw error;
    }
  }

  /** Waits and shows the reason as a step. A new message of the user ends the wait. */
  async wait(name: string, detail: string, ms: number): Promise<void> {
    const step = this.events.startStep(`${name} · ${detail}`, detail);
    for (
      let remainingMs = ms;
      remainingMs > 0 && !this.turn.hasAddedMessages;
      remainingMs -= SECOND
    ) {
      await this.turn.pause(Math.min(remainingMs, SECOND));
    }
    this.events.endStep(step, 'success');
  }

  /**
   * Changes the title of the running step to what it waits for. Without an argument, restores the
   * original title.
   */
  setTitle(title = this.latestName): void {
    if (this.latest && this.latest.title !== title) this.events.renameStep(this.latest, title);
  }

  /** Stores a result for the call that was running when the turn ended. */
  postInterruptedCall(): void {
    if (!this.runningCall) return;
    const { id } = this.turn.post(makeInterruptedCall(this.runningCall));
    if (this.runningCall.isDeed) addDeed(this.turn.w, this.turn.threadId, id);
  }

  /** Also stored in the database, so that the call is known after a crash. */
  private saveRunningCall(step: RunningCall | null): void {
    if (step === this.runningCall) return;
    const { id, threadId, w } = this.turn;
    const { db } = w;
    if (step?.isDeed) beginDeed(w, threadId, step.call);
    db.run('UPDATE turns SET call = ? WHERE id = ?', step && JSON.stringify(step), id);
    db.afterCommit(() => {
      this.runningCall = step;
    });
  }
}
