import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { asTemporaryError } from '../../base/database/databaseErrors';
import { newId } from '../../base/ids';
import { translate } from '../../base/texts/language';
import { formatMarkdown, type TranslatableText } from '../../base/texts/translatableText';
import { guestIdOf, type Workspace } from '../../context';
import { StoppedByCap, TurnAborted } from '../../integrations/models/turnErrors';
import type { MessageParts, MessageRecord } from '../../wire';
import { publishBot } from '../../workspaces/bots/bots';
import { announceEnd } from '../../workspaces/routines/postReminder';
import { addDeed, findSameDeed } from '../../workspaces/threads/deeds';
import { addMessage } from '../../workspaces/threads/messages';
import { requireThread } from '../../workspaces/threads/threads';
import { findRequest } from '../../workspaces/threads/userRequests';
import { Draft } from './draft';
import { Steps } from './steps';
import { getRemainingText, isBetweenParagraphs, splitIntoChunks } from './textChunks';
import { makeTurnDigest } from './turnDigest';
import { type PublishedStep, TurnEvents } from './turnEvents';

export interface Answer extends MessageParts {
  /**
   * The text that still has to be written. It is empty after the answer of a model, which was
   * written as it arrived.
   */
  text: string;
  /** How long the text takes to write, in milliseconds. By default this depends on its length. */
  durationMs?: number;
  /** The answer fails with this reason after its text. */
  failureReason?: string;
  /** The action was already allowed and has been done, so the turn continues. */
  isDone?: true;
  /** Runs in the transaction that stores the message, and returns further parts for it. */
  beforeStore?: () => MessageParts;
}

/** Produces the answer of a turn: with a model, or as the practice bot. */
export type TurnHandler = (turn: Turn) => Promise<Answer>;

export interface TurnOutcome {
  state: 'done' | 'stopped' | 'broken';
  text: string;
}

const CHUNK_INTERVAL = 22;
const TEST_SPEED = 10;

/** One run of a bot, from a message to the end of its answer. */
export class Turn {
  readonly startedAt: number;
  readonly done: Promise<TurnOutcome>;
  isWaitingForTeammates = false;
  /** Whether the practice bot answers, without a model. */
  isPractice = false;
  readonly draft: Draft;
  readonly steps: Steps;
  private readonly abortController = new AbortController();
  private readonly added: MessageRecord[] = [];
  private readonly events: TurnEvents;
  private answer: Answer | null = null;
  private resolveDone: (outcome: TurnOutcome) => void = () => {};

  constructor(
    readonly w: Workspace,
    readonly botId: string,
    readonly threadId: string,
    private readonly onEnd: () => void,
    /** A queued message already has an id for its turn. */
    readonly id = newId(),
  ) {
    this.startedAt = w.clock.now();
    this.events = new TurnEvents(w, this.id, threadId, this.startedAt);
    this.draft = new Draft(w, this.id, this.events);
    this.steps = new Steps(this, this.events);
    this.done = new Promise((resolve) => {
      this.resolveDone = resolve;
    });
    w.db.run(
      `INSERT INTO turns
        (id, accountId, botId, threadId, state, startedAt, afterId, guestId, isWaiting)
        VALUES (?, ?, ?, ?, 'running', ?, ?, ?, 1)`,
      this.id,
      w.accountId,
      botId,
      threadId,
      this.startedAt,
      requireThread(w, threadId).leafId,
      guestIdOf(w) ?? null,
    );
  }

  /**
   * Runs the handler until the answer is complete. `makeFollowUp` returns the handler for
   * messages that the user adds in the meantime.
   */
  async run(
    handler: TurnHandler,
    makeFollowUp: (added: MessageRecord[]) => TurnHandler,
  ): Promise<void> {
    this.events.start();
    publishBot(this.w, this.botId, this.threadId);
    try {
      for (let next = handler; ; ) {
        const answer = await next(this);
        await this.writeText(answer);
        if (answer.failureReason) throw new TurnAborted(answer.failureReason);
        if (this.added.length === 0) return await this.persist(() => this.finish(answer));
        let text = '';
        await this.persist(() => {
          text = this.storeAnswer({ ...answer, answersEarlier: true }).text;
        });
        this.signal.throwIfAborted();
        const added = this.added.splice(0);
        this.w.liveCalls.readAloud(this, { state: 'done', text }, added);
        next = makeFollowUp(added);
      }
    } catch (error) {
      if (this.abortController.signal.aborted) return;
      const temporaryProblem = asTemporaryError(error)?.message;
      const isExpected = error instanceof TurnAborted;
      if (!isExpected && !temporaryProblem) console.error(error);
      const reason = isExpected
        ? error
        : new TurnAborted(temporaryProblem ?? 'Something went wrong inside Tolva.');
      await this.persist(() => this.storeFailure(reason));
    }
  }

  /**
   * Call it before the first work: after a restart, turns that still wait start again. Of the
   * others, only runs do, and only if they have left nothing.
   */
  async begin(): Promise<void> {
    const sql = 'UPDATE turns SET isWaiting = NULL WHERE id = ?';
    await this.persist(() => this.w.db.run(sql, this.id));
    this.signal.throwIfAborted();
  }

  /**
   * Frees the thread if not even the failure of the turn can be stored, for example because the
   * bot was deleted.
   */
  fail(error: unknown): void {
    console.error(error);
    if (!this.abortController.signal.aborted) this.end({ state: 'broken', text: '' });
  }

  /**
   * Stores something and retries while the disk is full. The pages already show the answer, and
   * the delay appears as a step.
   */
  async persist(work: () => void): Promise<void> {
    let step: PublishedStep | null = null;
    await this.w.db.retryUntilStored(
      () => {
        if (!this.abortController.signal.aborted) work();
      },
      ({ code, message }) => {
        step ??= this.events.startStep(code, translate(this.w, message));
      },
    );
    if (step) this.events.endStep(step, 'success');
  }

  /** Waits, and throws if the turn is stopped. Tests run faster. */
  async pause(ms: number): Promise<void> {
    const pace = this.w.settings.isFast ? TEST_SPEED : 1;
    await wait(ms / pace, undefined, { signal: this.signal });
    if (this.w.settings.isTest) {
      await this.w.turns.breakpoint.waitWhileHit(() => this.draft.replayEvents(), this.signal);
    }
  }

  async think(text: string): Promise<void> {
    for (const delta of splitIntoChunks(text)) {
      await this.pause(CHUNK_INTERVAL);
      this.draft.think(delta);
    }
  }

  /** Aborted when the turn ends. */
  get signal(): AbortSignal {
    return this.abortController.signal;
  }

  /** Stores the text written so far as a message, so that something else can follow it. */
  storeDraft(): void {
    if (this.draft.text.trim()) this.storeAnswer({ text: '' });
  }

  /** Writes and stores a complete message before the final one. */
  async writeMessage(answer: Answer): Promise<MessageRecord> {
    await this.writeText(answer);
    return this.storeAnswer(answer);
  }

  /** Applies an action that was already allowed, and shows it with an Undo button. */
  async postApplied(answer: Answer): Promise<void> {
    await this.persist(() => this.storeAnswer(answer));
    this.signal.throwIfAborted();
  }

  /** Stores a message of this turn without streaming it. */
  post(parts: MessageParts & { text: string }): MessageRecord {
    return addMessage(this.w, this.threadId, {
      role: 'bot',
      turnId: this.id,
      ...(this.isPractice && { isPractice: true }),
      ...(this.added[0] && { saidBefore: this.added[0].id }),
      ...parts,
    });
  }

  /** Waits for a promise, and throws if the turn is stopped first. */
  async until<Result>(work: Promise<Result>): Promise<Result> {
    const { signal } = this.abortController;
    return Promise.race([work, once(signal, 'abort').then(() => signal.throwIfAborted() as never)]);
  }

  /**
   * Passes a new message of the user to the running turn. The bot finishes its paragraph and then
   * answers it.
   */
  steer(message: MessageRecord): void {
    this.w.db.afterCommit(() => this.added.push(message));
  }

  get hasAddedMessages(): boolean {
    return this.added.length > 0;
  }

  /**
   * Forgets the messages that the user has added during the turn. Call it before a model request,
   * which already contains them, so that they get no answer of their own.
   */
  clearAddedMessages(): void {
    this.added.length = 0;
  }

  waitForTeammates(isWaiting: boolean): void {
    this.isWaitingForTeammates = isWaiting;
    this.w.turns.slots.assignFree(this.w);
    publishBot(this.w, this.botId, this.threadId);
  }

  /** Stops the turn at once. The unfinished text is stored with the turn, not as a message. */
  stop(): void {
    this.endNow(() => {
      const endedAt = this.w.clock.now();
      this.events.publish({ type: 'turn.completed', status: 'cancelled', endedAt });
      this.storeEnd('stopped');
    });
  }

  /** Ends the turn at once and shows the reason to the user. */
  failNow(reason: TurnAborted): void {
    this.endNow(() => this.storeFailure(reason));
  }

  /**
   * Returns the part of a stopped answer that was not written yet, or null if the answer was
   * complete.
   */
  getRemainder(): Answer | null {
    const { answer, draft } = this;
    if (!answer || !draft.text) return null;
    const text = getRemainingText(answer.text, draft.text.length);
    const { durationMs } = answer;
    return {
      ...answer,
      text,
      durationMs: durationMs && (durationMs * text.length) / answer.text.length,
    };
  }

  /** Stops the handler without storing anything, because the process ends. */
  abort(): void {
    this.abortController.abort();
  }

  /**
   * Ends the turn and stores its outcome. The bot stops working at once, even if the outcome
   * cannot be stored yet.
   */
  private endNow(storeOutcome: () => void): void {
    if (this.abortController.signal.aborted) return;
    const noteEnd = () => {
      this.steps.postInterruptedCall();
      storeOutcome();
    };
    this.w.db
      .retryUntilStored(
        () => this.w.db.transaction(noteEnd),
        () => this.abortController.abort(),
      )
      .catch((error) => this.fail(error));
  }

  private async writeText(answer: Answer): Promise<void> {
    this.answer = answer;
    const { text, durationMs } = answer;
    const chunks = splitIntoChunks(text);
    const pause = durationMs === undefined ? CHUNK_INTERVAL : durationMs / chunks.length;
    for (const delta of chunks) {
      await this.pause(pause);
      if (this.added.length > 0 && isBetweenParagraphs(this.draft.text)) return;
      this.draft.write(delta);
    }
  }

  private finish(answer: Answer): void {
    this.w.db.transaction(() => {
      const turnCompletedAt = this.w.clock.now();
      const stored = this.storeAnswer({ ...answer, turnTerminal: true, turnCompletedAt });
      announceEnd(this.w, this.botId, this.threadId, stored);
      // A request must stay the last message, so that the user's next message answers it.
      const asks = findRequest(this.w, this.threadId, stored.id) !== undefined;
      const digest = asks ? null : makeTurnDigest(this);
      if (digest) this.post({ ...digest, text: '' });
      this.events.publish({ type: 'turn.completed', status: 'success', endedAt: turnCompletedAt });
      this.storeEnd('done', stored.text);
    });
  }

  private storeFailure(error: TurnAborted): void {
    const reason = error.message;
    const content =
      error instanceof StoppedByCap
        ? {
            text: reason,
            wording: error.wording,
            stoppedByCap: true,
            loanCode: error.loanCode,
          }
        : { text: formatFailure(this.w, reason), wording: makeFailureWording(reason) };
    this.w.db.transaction(() => {
      this.storeDraft();
      const failure = this.post({ ...content, turnTerminal: true, turnSucceeded: false });
      announceEnd(this.w, this.botId, this.threadId, failure);
      this.events.publish({
        type: 'runtime.error',
        terminal: true,
        status: 'error',
        detail: reason,
      });
      this.storeEnd('broken', reason);
    });
  }

  /** Stores the text written so far as a message, with the other parts of the answer. */
  private storeAnswer({
    durationMs,
    failureReason,
    isDone,
    beforeStore,
    ...parts
  }: Answer): MessageRecord {
    const { w, threadId } = this;
    return w.db.transaction(() => {
      const written = this.draft.finish();
      const content = { ...parts, ...beforeStore?.() };
      const knownDeed = findSameDeed(w, threadId, content)?.id;
      const stored = this.post({ ...content, ...written, ...(knownDeed && { knownDeed }) });
      if (stored.card?.autoApplied) addDeed(w, threadId, stored.id);
      return stored;
    });
  }

  private storeEnd(state: TurnOutcome['state'], text = ''): void {
    this.w.db.run(
      'UPDATE turns SET state = ?, endedAt = ?, partialText = ? WHERE id = ?',
      state,
      this.w.clock.now(),
      // The unfinished text is needed to continue the answer later.
      state === 'stopped' ? this.draft.text.trimEnd() || null : null,
      this.id,
    );
    this.w.db.afterCommit(() => this.end({ state, text }));
  }

  private end(outcome: TurnOutcome): void {
    this.abortController.abort();
    this.onEnd();
    this.resolveDone(outcome);
  }
}

const makeFailureWording = (reason: string): TranslatableText => ({
  text: 'This answer was cut off. {reason} Everything before it is saved.',
  values: { reason: { text: reason } },
});

export const formatFailure = (w: Workspace, reason: string): string =>
  formatMarkdown(w, makeFailureWording(reason));
