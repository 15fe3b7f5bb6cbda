import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { passingTrouble } from '../../base/database/trouble';
import { newId } from '../../base/ids';
import { phrase } from '../../base/words/language';
import { sayLine, type Wording } from '../../base/words/wording';
import { guestIn, type Workspace } from '../../context';
import { publishBot } from '../../homes/bots/bots';
import { noteAnswer } from '../../homes/threads/inboxRows';
import { addMessage } from '../../homes/threads/messages';
import { findRequest } from '../../homes/threads/requests';
import { findThread } from '../../homes/threads/threads';
import { BrokeOff, StoppedByCap } from '../../reach/models/brokeOff';
import type { MessageParts, MessageRecord } from '../../wire';
import { Draft } from './draft';
import { cutIntoPieces, isBetweenParagraphs, restOf } from './pieces';
import { Steps } from './steps';
import { type Step, Telling } from './telling';
import { digestOf } from './turnDigest';

export interface Answer extends MessageParts {
  text: string;
  /** How long the text takes to write, in milliseconds; otherwise by its length. */
  takes?: number;
  /** Why the answer goes no further than its text. */
  breaksOff?: string;
  /** The user has allowed it before, so it is done, and the turn goes on. */
  isDone?: true;
  /** What happens, and what is attached, at the moment in which the message is stored. */
  atEnd?: () => MessageParts;
}

/** What a bot does from the question to the last words of its answer. */
export type Script = (turn: Turn) => Promise<Answer>;

export interface Outcome {
  state: 'done' | 'stopped' | 'broken';
  text: string;
}

const PIECE_EVERY = 22;
const FAST = 10;

/** One answer of a bot while it comes into being. */
export class Turn {
  readonly startedAt: number;
  readonly done: Promise<Outcome>;
  isWaitingForTeammates = false;
  /** The bot without a model speaks. */
  isPractice = false;
  readonly draft: Draft;
  readonly steps: Steps;
  private readonly stopper = new AbortController();
  private readonly added: MessageRecord[] = [];
  private readonly telling: Telling;
  private answer: Answer | null = null;
  private resolveDone: (outcome: Outcome) => void = () => {};

  constructor(
    readonly w: Workspace,
    readonly botId: string,
    readonly threadId: string,
    private readonly whenOver: () => void,
    /** One that has waited has its id already. */
    readonly id = newId(),
  ) {
    this.startedAt = w.clock.now();
    this.telling = new Telling(w, this.id, threadId, this.startedAt);
    this.draft = new Draft(w, this.id, this.telling);
    this.steps = new Steps(this, this.telling);
    this.done = new Promise((resolve) => {
      this.resolveDone = resolve;
    });
    w.db.run(
      `INSERT INTO turns (id, accountId, botId, threadId, state, startedAt, afterId, guestId)
        VALUES (?, ?, ?, ?, 'running', ?, ?, ?)`,
      this.id,
      w.accountId,
      botId,
      threadId,
      this.startedAt,
      findThread(w, threadId).leafId,
      guestIn(w) ?? null,
    );
  }

  /** Plays the script to its end. `takeUp` gives the script for what the user adds meanwhile. */
  async play(script: Script, takeUp: (added: MessageRecord[]) => Script): Promise<void> {
    this.telling.start();
    publishBot(this.w, this.botId, this.threadId);
    try {
      for (let next = script; ; ) {
        const answer = await next(this);
        await this.write(answer);
        if (answer.breaksOff) throw new BrokeOff(answer.breaksOff);
        if (this.added.length === 0) return await this.persist(() => this.finish(answer));
        await this.persist(() => this.keep(answer));
        next = takeUp(this.added.splice(0));
      }
    } catch (error) {
      if (this.stopper.signal.aborted) return;
      const trouble = passingTrouble(error)?.message;
      const isMeant = error instanceof BrokeOff;
      if (!isMeant && !trouble) console.error(error);
      const reason = isMeant ? error : new BrokeOff(trouble ?? 'Something failed inside Tolva.');
      await this.persist(() => this.breakOff(reason));
    }
  }

  /** Frees the thread of a turn of which not even the end can be told, such as one of a deleted bot. */
  fail(error: unknown): void {
    console.error(error);
    if (!this.stopper.signal.aborted) this.end({ state: 'broken', text: '' });
  }

  /** The pages show the answer already. On a full disk it waits until there is room for it. */
  async persist(work: () => void): Promise<void> {
    let step: Step | null = null;
    await this.w.db.insist(
      () => {
        if (!this.stopper.signal.aborted) work();
      },
      ({ code, message }) => {
        step ??= this.telling.startStep(code, phrase(this.w, message));
      },
    );
    if (step) this.telling.endStep(step, 'success');
  }

  /** Waits at the engine's pace; ends the script when the turn is stopped. */
  async pause(ms: number): Promise<void> {
    const pace = this.w.settings.isFast ? FAST : 1;
    await wait(ms / pace, undefined, { signal: this.signal });
    if (this.w.settings.isTest) {
      await this.w.turns.halt.pass(() => this.draft.tellAgain(), this.signal);
    }
  }

  async think(text: string): Promise<void> {
    for (const delta of cutIntoPieces(text)) {
      await this.pause(PIECE_EVERY);
      this.draft.think(delta);
    }
  }

  /** Ends when the turn does. */
  get signal(): AbortSignal {
    return this.stopper.signal;
  }

  /** Makes a message of what was spoken so far, so that something else may follow it. */
  endMessage(): void {
    if (this.draft.text.trim()) this.keep({ text: '' });
  }

  /** Writes a whole message before the last one. */
  async say(answer: Answer): Promise<MessageRecord> {
    await this.write(answer);
    return this.keep(answer);
  }

  /** Does at once what was allowed before, and shows it with its way back. */
  async doNow(answer: Answer): Promise<void> {
    await this.persist(() => this.keep(answer));
    this.signal.throwIfAborted();
  }

  /** Stores a message of this turn as it is. */
  post(parts: MessageParts & { text: string }): MessageRecord {
    return addMessage(this.w, this.threadId, {
      role: 'bot',
      turnId: this.id,
      ...(this.isPractice && { isPractice: true }),
      ...(this.added[0] && { saidBefore: this.added[0].id }),
      ...parts,
    });
  }

  /** Waits for something outside the turn, as long as the turn lasts. */
  async until<Result>(work: Promise<Result>): Promise<Result> {
    const { signal } = this.stopper;
    return Promise.race([work, once(signal, 'abort').then(() => signal.throwIfAborted() as never)]);
  }

  /** The user writes on while the answer runs: it ends its paragraph and takes that up. */
  steer(message: MessageRecord): void {
    this.w.db.afterCommit(() => this.added.push(message));
  }

  get hasAdded(): boolean {
    return this.added.length > 0;
  }

  /** What was added until now stands before the model, whose answer will hold it. */
  takeUpAdded(): void {
    this.added.length = 0;
  }

  waitForTeammates(isWaiting: boolean): void {
    this.isWaitingForTeammates = isWaiting;
    this.w.turns.places.fill(this.w);
    publishBot(this.w, this.botId, this.threadId);
  }

  /** Ends the turn at once. What was written so far is no answer; the page that saw it keeps it. */
  stop(): void {
    this.endNow(() => {
      const endedAt = this.w.clock.now();
      this.telling.tell({ type: 'turn.completed', status: 'cancelled', endedAt });
      this.leave('stopped');
    });
  }

  /** Ends the turn at once and says why: what it lives on is gone. */
  breakNow(reason: BrokeOff): void {
    this.endNow(() => this.breakOff(reason));
  }

  /** What the turn still has to write; nothing once it has come to its end. */
  rest(): Answer | null {
    const { answer, draft } = this;
    if (!answer || !draft.text) return null;
    const text = restOf(answer.text, draft.text.length);
    const { takes } = answer;
    return { ...answer, text, takes: takes && (takes * text.length) / answer.text.length };
  }

  /** Lets the script go without a word, because the process ends. */
  abandon(): void {
    this.stopper.abort();
  }

  /** The bot stops its work also while nothing can be stored. */
  private endNow(tellEnd: () => void): void {
    if (this.stopper.signal.aborted) return;
    const noteEnd = () => {
      this.steps.cutOff();
      tellEnd();
    };
    this.w.db
      .insist(
        () => this.w.db.transaction(noteEnd),
        () => this.stopper.abort(),
      )
      .catch((error) => this.fail(error));
  }

  private async write(answer: Answer): Promise<void> {
    this.answer = answer;
    const { text, takes } = answer;
    const pieces = cutIntoPieces(text);
    const pause = takes === undefined ? PIECE_EVERY : takes / pieces.length;
    for (const delta of pieces) {
      await this.pause(pause);
      if (this.added.length > 0 && isBetweenParagraphs(this.draft.text)) return;
      this.draft.write(delta);
    }
  }

  private finish(answer: Answer): void {
    this.w.db.transaction(() => {
      const turnCompletedAt = this.w.clock.now();
      const { id, text } = this.keep({ ...answer, turnTerminal: true, turnCompletedAt });
      // What asks for something stays the last message, so that the next one answers it.
      const request = findRequest(this.w, this.threadId, id);
      const asks = request !== undefined;
      if (request?.state !== 'open') noteAnswer(this.w, this.botId, this.threadId, id);
      const digest = asks ? null : digestOf(this);
      if (digest) this.post({ ...digest, text: '' });
      this.telling.tell({ type: 'turn.completed', status: 'success', endedAt: turnCompletedAt });
      this.leave('done', text);
    });
  }

  private breakOff(error: BrokeOff): void {
    const reason = error.message;
    const words =
      error instanceof StoppedByCap
        ? {
            text: reason,
            wording: error.wording,
            stoppedByCap: true,
            loanCode: error.loanCode,
          }
        : { text: brokeOffText(this.w, reason), wording: brokeOffWording(reason) };
    this.w.db.transaction(() => {
      this.endMessage();
      const { id } = this.post({ ...words, turnTerminal: true, turnSucceeded: false });
      noteAnswer(this.w, this.botId, this.threadId, id);
      this.telling.tell({ type: 'runtime.error', terminal: true, status: 'error', detail: reason });
      this.leave('broken', reason);
    });
  }

  /** Turns the text written so far into a message. */
  private keep({ takes, breaksOff, isDone, atEnd, ...parts }: Answer): MessageRecord {
    return this.w.db.transaction(() => {
      const written = this.draft.finish();
      return this.post({ ...parts, ...atEnd?.(), ...written });
    });
  }

  private leave(state: Outcome['state'], text = ''): void {
    this.w.db.run(
      'UPDATE turns SET state = ?, endedAt = ?, partialText = ? WHERE id = ?',
      state,
      this.w.clock.now(),
      // No answer, but a bot that goes on must know where it was.
      state === 'stopped' ? this.draft.text.trimEnd() || null : null,
      this.id,
    );
    this.w.db.afterCommit(() => this.end({ state, text }));
  }

  private end(outcome: Outcome): void {
    this.stopper.abort();
    this.whenOver();
    this.resolveDone(outcome);
  }
}

const brokeOffWording = (reason: string): Wording => ({
  text: 'This answer broke off. {reason} Everything before it is kept.',
  values: { reason: { text: reason } },
});

export const brokeOffText = (w: Workspace, reason: string): string =>
  sayLine(w, brokeOffWording(reason));
