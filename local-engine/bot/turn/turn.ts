import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { passingTrouble } from '../../base/database/trouble';
import { newId } from '../../base/ids';
import { guestIn, type Workspace } from '../../context';
import { publishBot } from '../../homes/bots/bots';
import { noteAnswer } from '../../homes/threads/inboxRows';
import { addMessage } from '../../homes/threads/messages';
import { findRequest } from '../../homes/threads/requests';
import { findThread } from '../../homes/threads/threads';
import type {
  AttachmentRecord,
  Frame,
  MessageParts,
  MessageRecord,
  TextPart,
  ToolCall,
} from '../../wire';
import { cutOff, type Underway } from './cutOff';
import { phrase } from './language';
import { keepWhole, MAX_RESULT } from './longResult';
import { cutIntoPieces, isBetweenParagraphs, restOf } from './pieces';
import { shorten } from './shorten';
import { type Step, Telling, type Writing } from './telling';
import { digestOf } from './turnDigest';

export interface Answer extends MessageParts {
  text: string;
  /** How long the text takes to write, in milliseconds; otherwise by its length. */
  takes?: number;
  /** Why the answer goes no further than its text. */
  breaksOff?: string;
  /** What happens, and what is attached, at the moment in which the message is stored. */
  atEnd?: () => MessageParts;
}

/** What a bot does from the question to the last words of its answer. */
export type Script = (turn: Turn) => Promise<Answer>;

export interface Tool {
  /** A tool name that the client knows how to word. */
  name: string;
  detail: string;
  takes?: number;
  /** The call of a model that this work answers. */
  call?: ToolCall;
  /** A step that began before this one. Both only read, and the result of this one is kept behind it. */
  before?: Promise<unknown> | undefined;
  /** Does the work and gives the result in words. */
  work: () => string | StepResult | Promise<string | StepResult>;
}

export interface StepResult {
  text: string;
  /** Files that came with it, for the user. */
  attachments?: AttachmentRecord[];
  /** Pictures that only the model is shown. */
  pictures?: AttachmentRecord[];
  /** Of what the text is a part. */
  part?: TextPart;
  /** What was done and where, for the user; without what was written or sent. */
  done?: string;
}

export interface Outcome {
  state: 'done' | 'stopped' | 'broken';
  text: string;
}

/** Ends an answer that cannot go on. */
export class BrokeOff extends Error {}

/** Keeps an answer from beginning, or from going on. Its reason says everything. */
export class StoppedByCap extends BrokeOff {}

const PIECE_EVERY = 22;
const FAST = 10;
const SAVE_EVERY = 1000;

/** One answer of a bot while it comes into being. */
export class Turn {
  readonly startedAt: number;
  readonly done: Promise<Outcome>;
  isWaitingForTeammates = false;
  /** The bot without a model speaks. */
  isPractice = false;
  private readonly stopper = new AbortController();
  private readonly added: MessageRecord[] = [];
  private readonly telling: Telling;
  private writing: Writing = { itemId: newId(), text: '' };
  private answer: Answer | null = null;
  private underway: Underway | null = null;
  private step: Step | null = null;
  private stepTitle = '';
  private reasoning = '';
  private notice = '';
  private savedAt = 0;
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
      const reason = isMeant
        ? error
        : new BrokeOff(trouble ?? 'Something failed inside the engine.');
      await this.persist(() => this.breakOff(reason));
    }
  }

  /** Frees the thread of a turn of which not even the end can be told, such as one of a deleted bot. */
  fail(error: unknown): void {
    console.error(error);
    if (!this.stopper.signal.aborted) this.end({ state: 'broken', text: '' });
  }

  /** The pages show the answer already. On a full disk it waits until there is room for it. */
  private async persist(work: () => void): Promise<void> {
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
    await wait(ms / pace, undefined, { signal: this.stopper.signal });
  }

  async think(text: string): Promise<void> {
    for (const delta of cutIntoPieces(text)) {
      await this.pause(PIECE_EVERY);
      this.reasoning += delta;
      this.telling.tell({ type: 'content.delta', streamKind: 'reasoning_text', delta });
    }
  }

  /** Ends when the turn does. */
  get signal(): AbortSignal {
    return this.stopper.signal;
  }

  /** Writes on at the pace of whoever speaks. */
  speak(delta: string): void {
    this.writing.text += delta;
    this.telling.write(this.writing, delta);
    this.savePartial();
  }

  /** Puts a remark of the engine before what the model says next. */
  remark(text: string): void {
    const words = `*${text}*\n\n`;
    this.notice += words;
    this.speak(words);
  }

  thinkAloud(delta: string): void {
    this.reasoning += delta;
    this.telling.tell({ type: 'content.delta', streamKind: 'reasoning_text', delta });
  }

  /** The last of what was spoken turns out to be a thought. */
  takeBack(length: number): void {
    const { itemId, text } = this.writing;
    const kept = text.slice(0, text.length - length);
    this.telling.tell({ type: 'item.completed', itemType: 'assistant_text', itemId, text: '' });
    this.writing = { itemId: newId(), text: '' };
    this.thinkAloud(text.slice(kept.length));
    if (kept) this.speak(kept);
  }

  /** Makes a message of what was spoken so far, so that something else may follow it. */
  endMessage(): void {
    if (this.writing.text.trim()) this.keep({ text: '' });
  }

  async runTool({ name, detail, takes = 700, call, before, work }: Tool): Promise<string> {
    const label = `${name} · ${detail}`;
    const step = this.telling.startStep(name, detail);
    this.step = step;
    this.stepTitle = name;
    const end = async (ok: boolean, output: string, more: Partial<StepResult> = {}) => {
      const { part, pictures, done } = more;
      this.telling.endStep(step, ok ? 'success' : 'error', ok ? (done ?? detail) : output);
      if (before) await before.catch(() => {});
      this.stopper.signal.throwIfAborted();
      const noteEnd = () => {
        this.post({
          kind: 'activity',
          text: '',
          tool: { name, label: done ?? label, ok, output, part, pictures },
          turnSucceeded: ok,
          ...(call && { call }),
        });
        this.noteUnderway(null);
      };
      await this.persist(() => this.w.db.transaction(noteEnd));
    };
    try {
      await this.w.desktops.waitForPerson(this);
      await this.pause(takes);
      if (call && !before) this.noteUnderway({ name, label, call });
      const result = await work();
      const whole = await keepWhole(this, typeof result === 'string' ? { text: result } : result);
      this.stopper.signal.throwIfAborted();
      const { text, attachments = [] } = whole;
      await end(true, text, whole);
      this.stopper.signal.throwIfAborted();
      if (attachments.length > 0) await this.persist(() => this.post({ text: '', attachments }));
      return text;
    } catch (error) {
      if (!this.stopper.signal.aborted) await end(false, shorten(String(error), MAX_RESULT));
      throw error;
    }
  }

  /** Waits for a while and shows why, under a name that the client knows how to word. */
  async waitAloud(name: string, detail: string, ms: number): Promise<void> {
    const step = this.telling.startStep(`${name} · ${detail}`, detail);
    await this.pause(ms);
    this.telling.endStep(step, 'success');
  }

  /** Shows what the running step waits for in its place, or the step itself again. */
  renameStep(title = this.stepTitle): void {
    if (this.step && this.step.title !== title) this.telling.renameStep(this.step, title);
  }

  /** Writes a whole message before the last one. */
  async say(answer: Answer): Promise<MessageRecord> {
    await this.write(answer);
    return this.keep(answer);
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
    if (this.stopper.signal.aborted) return;
    const noteStop = () => {
      const endedAt = this.w.clock.now();
      if (this.underway) this.post(cutOff(this.underway));
      this.telling.tell({ type: 'turn.completed', status: 'cancelled', endedAt });
      this.leave('stopped');
    };
    // The bot stops its work also while nothing can be stored.
    this.w.db
      .insist(
        () => this.w.db.transaction(noteStop),
        () => this.stopper.abort(),
      )
      .catch((error) => this.fail(error));
  }

  /** Ends the turn at once and says why: what it lives on is gone. */
  breakNow(reason: BrokeOff): void {
    if (this.stopper.signal.aborted) return;
    const noteEnd = () => {
      if (this.underway) this.post(cutOff(this.underway));
      this.breakOff(reason);
    };
    this.w.db
      .insist(
        () => this.w.db.transaction(noteEnd),
        () => this.stopper.abort(),
      )
      .catch((error) => this.fail(error));
  }

  /** What the turn still has to write; nothing once it has come to its end. */
  rest(): Answer | null {
    const { answer, writing } = this;
    if (!answer || !writing.text) return null;
    const text = restOf(answer.text, writing.text.length);
    const { takes } = answer;
    return { ...answer, text, takes: takes && (takes * text.length) / answer.text.length };
  }

  /** Lets the script go without a word, because the process ends. */
  abandon(): void {
    this.stopper.abort();
  }

  /** What is written so far of the message that comes next. */
  get written(): string {
    return this.writing.text;
  }

  /** What a page must hear that did not follow the turn from its start. */
  tellAgain(): Frame[] {
    return this.telling.again(this.writing);
  }

  private async write(answer: Answer): Promise<void> {
    this.answer = answer;
    const { text, takes } = answer;
    const pieces = cutIntoPieces(text);
    const pause = takes === undefined ? PIECE_EVERY : takes / pieces.length;
    for (const delta of pieces) {
      await this.pause(pause);
      if (this.added.length > 0 && isBetweenParagraphs(this.writing.text)) return;
      this.writing.text += delta;
      this.telling.write(this.writing, delta);
      this.savePartial();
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
        ? { text: reason, stoppedByCap: true }
        : { text: brokeOffText(this.w, reason) };
    this.w.db.transaction(() => {
      this.endMessage();
      const { id } = this.post({ ...words, turnTerminal: true, turnSucceeded: false });
      noteAnswer(this.w, this.botId, this.threadId, id);
      this.telling.tell({ type: 'runtime.error', terminal: true, status: 'error', detail: reason });
      this.leave('broken', reason);
    });
  }

  /** Turns the text written so far into a message. */
  private keep({ takes, breaksOff, atEnd, ...parts }: Answer): MessageRecord {
    const { itemId } = this.writing;
    const text = this.writing.text.trimEnd();
    const [reasoning, notice] = [this.reasoning || undefined, this.notice || undefined];
    return this.w.db.transaction(() => {
      this.telling.tell({ type: 'item.completed', itemType: 'assistant_text', itemId, text });
      this.w.db.afterCommit(() => {
        this.reasoning = '';
        this.notice = '';
        this.writing = { itemId: newId(), text: '' };
      });
      return this.post({ ...parts, ...atEnd?.(), text, itemId, reasoning, notice });
    });
  }

  /** Remembered on the disk as well: the process may end at any moment. */
  private noteUnderway(step: Underway | null): void {
    if (step === this.underway) return;
    const call = step && JSON.stringify(step);
    this.w.db.run('UPDATE turns SET call = ? WHERE id = ?', call, this.id);
    this.w.db.afterCommit(() => {
      this.underway = step;
    });
  }

  private savePartial(): void {
    if (Date.now() - this.savedAt < SAVE_EVERY) return;
    this.savedAt = Date.now();
    const { itemId, text } = this.writing;
    const sql = 'UPDATE turns SET itemId = ?, partialText = ? WHERE id = ?';
    this.w.db.attempt(() => this.w.db.run(sql, itemId, text, this.id));
  }

  private leave(state: Outcome['state'], text = ''): void {
    this.w.db.run(
      'UPDATE turns SET state = ?, endedAt = ?, partialText = ? WHERE id = ?',
      state,
      this.w.clock.now(),
      // No answer, but a bot that goes on must know where it was.
      state === 'stopped' ? this.writing.text.trimEnd() || null : null,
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

export const brokeOffText = (w: Workspace, reason: string): string =>
  phrase(w, 'This answer broke off. {reason} Everything before it is kept.', {
    reason: phrase(w, reason),
  });
