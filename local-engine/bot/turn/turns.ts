import { type Engine, type Workspace, workspaceOf } from '../../context';
import { isBlocked } from '../../people/accountInvites';
import type { Frame, MessageRecord, ToolCall } from '../../wire';
import { publishBot } from '../../workspaces/bots/bots';
import { isWorkingForOther } from '../../workspaces/bots/delegatedJobs';
import { announceEnd } from '../../workspaces/routines/postReminder';
import { findRunOfThread } from '../../workspaces/routines/routines';
import { canResumeAfterRestart } from '../../workspaces/routines/runWaitingForModel';
import { addDeed } from '../../workspaces/threads/deeds';
import { guardRow } from '../../workspaces/threads/guardRow';
import { addMessage } from '../../workspaces/threads/messages';
import { enqueue } from '../../workspaces/threads/queue';
import { findApprovedCalls, readBranchFrom } from '../../workspaces/threads/threadContext';
import { requireWritableThread } from '../../workspaces/threads/threads';
import { findRequest } from '../../workspaces/threads/userRequests';
import { reportCap } from '../routineRuns/reportModelProblems';
import {
  closeInterruptedRuns,
  finishRun,
  makeRunHandler,
  requeueRun,
  resumeRun,
} from '../routineRuns/routineScheduler';
import { endDelegations } from '../tools/delegate';
import { addVoiceNote } from '../tools/voiceNotes';
import { answerMessage } from './answerMessage';
import { Breakpoint } from './breakpoint';
import { makeInterruptedCall, type RunningCall } from './interruptedCall';
import { makeHandlerAgain } from './receiveMessage';
import { generateTitle } from './threadTitle';
import { type Answer, formatFailure, Turn, type TurnHandler } from './turn';
import { TurnSlots } from './turnSlots';

interface InterruptedTurn {
  id: string;
  accountId: string;
  botId: string;
  threadId: string;
  itemId: string | null;
  partialText: string | null;
  call: string | null;
  requestId: string | null;
  afterId: string | null;
  guestId: string | null;
  isWaiting: number | null;
}

const RESTARTED = 'Tolva was restarted while the bot was working.';
const SAVED_MIDWAY = 'The backup was made while the bot was working.';

/** Returns the call of a request if the user has approved it, but it has not run yet. */
function findWaitingCall(w: Workspace, threadId: string, requestId: string): ToolCall | undefined {
  const { messageId = '' } = findRequest(w, threadId, requestId) ?? {};
  const { waiting } = findApprovedCalls(readBranchFrom(w, threadId, messageId));
  return waiting.find(({ id }) => id === messageId)?.call;
}

/**
 * If a turn ends before the call that the user has approved for it, the yes itself becomes a deed.
 * The bot would otherwise read that the user has not answered.
 */
function keepUnusedYes(w: Workspace, { id, threadId }: Turn): void {
  const sql = 'SELECT requestId FROM turns WHERE id = ? AND requestId IS NOT NULL';
  const { requestId } = w.db.first<{ requestId: string }>(sql, id) ?? {};
  const request = requestId && findRequest(w, threadId, requestId);
  if (request && findWaitingCall(w, threadId, request.id))
    addDeed(w, threadId, request.messageId, 'failed');
}

/** The running turns, at most one per thread. */
export class Turns {
  readonly slots = new TurnSlots();
  readonly breakpoint = new Breakpoint();
  private readonly running = new Map<string, Turn>();
  /** The unwritten part of the last stopped answer in each thread. */
  private readonly remainders = new Map<string, Answer>();
  /** Callbacks that wait for the next turn of a thread. */
  private readonly waiters = new Map<string, (turn?: Turn) => void>();
  /**
   * Turns that were interrupted by the end of the previous process. Pages that were open at that
   * time still have to be notified.
   */
  private interrupted: InterruptedTurn[] = [];

  /** `startNext` starts the next queued message of a thread that has become free. */
  constructor(private readonly startNext: (w: Workspace, threadId: string) => void) {}

  get(threadId: string): Turn | undefined {
    return this.running.get(threadId);
  }

  list(): Turn[] {
    return [...this.running.values()];
  }

  listByBot(botId: string): Turn[] {
    return [...this.running.values()].filter((turn) => turn.botId === botId);
  }

  listByAccount(accountId: string): Turn[] {
    return [...this.running.values()].filter((turn) => turn.w.accountId === accountId);
  }

  start(w: Workspace, botId: string, threadId: string, handler: TurnHandler, id?: string): Turn {
    requireWritableThread(w, threadId);
    const onEnd = () => {
      const rest = turn.getRemainder();
      if (rest) this.remainders.set(threadId, rest);
      this.running.delete(threadId);
      this.slots.release(turn);
      publishBot(w, botId, threadId);
      const goOn = () => {
        keepUnusedYes(w, turn);
        this.startNext(w, threadId);
      };
      void w.db.retryUntilStored(() => w.db.transaction(goOn)).catch(console.error);
    };
    const turn = new Turn(w, botId, threadId, onEnd, id);
    this.running.set(threadId, turn);
    resumeRun(w, threadId);
    const makeFollowUp = (added: MessageRecord[]) =>
      answerMessage(added.map(({ text }) => text).join('\n\n'));
    const runInSlot: TurnHandler = async () => {
      await this.slots.acquire(turn);
      await turn.begin();
      return handler(turn);
    };
    const run = () => {
      this.waiters.get(threadId)?.(turn);
      this.waiters.delete(threadId);
      turn.run(runInSlot, makeFollowUp).catch((error) => turn.fail(error));
    };
    w.db.afterCommit(run, () => this.running.delete(threadId));
    const follow = async () => {
      const outcome = await turn.done;
      w.liveCalls.readAloud(turn, outcome);
      await w.db.retryUntilStored(() => finishRun(w, threadId, outcome));
      await w.db.retryUntilStored(() => reportCap(w, botId));
      if (outcome.state !== 'done') return;
      void generateTitle(turn).catch(console.error);
      await addVoiceNote(turn);
    };
    follow().catch(console.error);
    return turn;
  }

  /** Starts a turn that answers a text with the selected model. */
  answer(w: Workspace, botId: string, threadId: string, text: string): Turn {
    return this.start(w, botId, threadId, answerMessage(text));
  }

  /** Resolves when the next turn of a thread starts, or with undefined if none will follow. */
  waitForNext(threadId: string): Promise<Turn | undefined> {
    return new Promise((resolve) => this.waiters.set(threadId, resolve));
  }

  /** Ends the wait for the next turn of a thread, because none will follow. */
  cancelWait(threadId: string): void {
    this.waiters.get(threadId)?.();
    this.waiters.delete(threadId);
  }

  /** Returns and removes the unwritten part of a stopped answer. */
  takeRemainder(threadId: string): Answer | undefined {
    const answer = this.remainders.get(threadId);
    this.remainders.delete(threadId);
    return answer;
  }

  /** Stops all turns without storing their end. The next process closes them. */
  abortAll(): void {
    for (const turn of this.running.values()) turn.abort();
    this.running.clear();
  }

  /** Stops all turns of an account whose workspace is being replaced. */
  abortAccount(accountId: string): void {
    for (const turn of this.listByAccount(accountId)) {
      turn.abort();
      this.running.delete(turn.threadId);
      this.slots.release(turn);
    }
  }

  /**
   * Closes the turns that the previous process left unfinished. Those that had not begun, and runs
   * that have left nothing, start now instead, in the same order. Then continues with the queued
   * messages.
   */
  recover(engine: Engine): void {
    this.interrupted = engine.db.all<InterruptedTurn>(
      "SELECT * FROM turns WHERE state = 'running' ORDER BY rowid",
    );
    this.closeTurns(engine, this.interrupted, RESTARTED, true);
    const accounts = engine.db.all<{ accountId: string }>(
      "SELECT DISTINCT accountId FROM queue WHERE state = 'waiting'",
    );
    for (const { accountId } of accounts) this.resumeQueued(workspaceOf(engine, accountId));
  }

  /**
   * Closes what was unfinished when the backup of a restored workspace was made, then continues
   * with the queued messages.
   */
  recoverRestored(w: Workspace): void {
    const interrupted = w.db.all<InterruptedTurn>(
      "SELECT * FROM turns WHERE state = 'running' AND accountId = ?",
      w.accountId,
    );
    this.closeTurns(w, interrupted, SAVED_MIDWAY, false);
    closeInterruptedRuns(w, 'The backup was made during this run.', w.accountId);
    this.resumeQueued(w);
  }

  /**
   * Closes the approved tool calls of a restored workspace that had not run when its backup was
   * made. They may have run since, so they must not run again.
   */
  closeApprovedCalls(w: Workspace): void {
    const decided = w.db.all<{ threadId: string; requestId: string }>(
      `SELECT threadId, requestId FROM turns
          WHERE accountId = ?1 AND state = 'running' AND requestId IS NOT NULL AND call IS NULL
        UNION SELECT threadId, requestId FROM queue
          WHERE accountId = ?1 AND state = 'waiting' AND requestId IS NOT NULL`,
      w.accountId,
    );
    for (const { threadId, requestId } of decided) {
      const call = findWaitingCall(w, threadId, requestId);
      if (!call) continue;
      const step = makeInterruptedCall({ name: call.name, label: call.name, call });
      addDeed(w, threadId, addMessage(w, threadId, { role: 'bot', ...step }).id);
      const sql = "UPDATE queue SET state = 'removed' WHERE requestId = ? AND accountId = ?";
      w.db.run(sql, requestId, w.accountId);
    }
  }

  /**
   * Starts a turn again that has done nothing yet. It keeps its id, by which rooms and open pages
   * know it.
   */
  private startAgain(w: Workspace, row: InterruptedTurn): void {
    const { id, botId, threadId, requestId } = row;
    const isRun = findRunOfThread(w, threadId)?.status === 'queued';
    const handler = isRun ? makeRunHandler(w, threadId) : makeHandlerAgain(w, row);
    w.db.run('DELETE FROM turns WHERE id = ?', id);
    this.start(w, botId, threadId, handler, id);
    w.db.run('UPDATE turns SET requestId = ? WHERE id = ?', requestId, id);
    w.db.afterCommit(() => {
      this.interrupted = this.interrupted.filter((one) => one !== row);
    });
  }

  /**
   * `canContinue` is false after a restore: what waited in the backup may have been done since.
   */
  private closeTurns(
    engine: Engine,
    interrupted: InterruptedTurn[],
    reason: string,
    canContinue: boolean,
  ): void {
    const { db } = engine;
    // The delegated tasks must be read before the loop below, which closes them.
    const forTheUser = interrupted.filter(
      ({ accountId, threadId }) => !isWorkingForOther(workspaceOf(engine, accountId), threadId),
    );
    const markBroken = (turnId: string) => {
      const sql = "UPDATE turns SET state = 'broken', partialText = NULL, call = NULL WHERE id = ?";
      db.run(sql, turnId);
    };
    const closeInterrupted = (row: InterruptedTurn) => {
      const { id: turnId, accountId, botId, threadId, itemId, partialText, call, requestId } = row;
      const w = workspaceOf(engine, accountId, row.guestId);
      db.transaction(() => {
        const mayStart = canContinue && forTheUser.includes(row) && !isBlocked(w, accountId);
        const hasLeftNothing = !partialText && !call;
        if (mayStart && (row.isWaiting || (hasLeftNothing && requeueRun(w, botId, threadId)))) {
          this.startAgain(w, row);
          return;
        }
        const parts = { role: 'bot', turnId } as const;
        if (partialText?.trim() && itemId) {
          addMessage(w, threadId, { ...parts, itemId, text: partialText.trimEnd() });
        }
        if (call) {
          const running: RunningCall = JSON.parse(call);
          const { id } = addMessage(w, threadId, { ...parts, ...makeInterruptedCall(running) });
          if (running.isDeed) addDeed(w, threadId, id);
        }
        endDelegations(w, threadId, turnId);
        const isDelayed = canContinue && canResumeAfterRestart(w, threadId);
        if (requestId && findWaitingCall(w, threadId, requestId)) {
          enqueue(w, { botId, threadId, requestId, text: '' });
        } else if (!isDelayed) {
          const failure = addMessage(w, threadId, {
            ...parts,
            text: formatFailure(w, reason),
            turnTerminal: true,
            turnSucceeded: false,
          });
          if (forTheUser.includes(row)) announceEnd(w, botId, threadId, failure);
        }
        markBroken(turnId);
        if (isDelayed) this.start(w, botId, threadId, makeRunHandler(w, threadId));
        publishBot(w, botId, threadId);
      });
    };
    for (const row of interrupted) {
      const [close, giveUp] = [() => closeInterrupted(row), () => markBroken(row.id)];
      void db.retryUntilStored(() => guardRow(engine, row, close, giveUp));
    }
  }

  /** Starts the queued messages of a workspace. */
  resumeQueued(w: Workspace): void {
    const waiting = w.db.all<{ threadId: string }>(
      `SELECT threadId FROM queue WHERE accountId = ? AND state = 'waiting'
        GROUP BY threadId ORDER BY MIN(seq)`,
      w.accountId,
    );
    for (const { threadId } of waiting) {
      const startNext = () => this.startNext(w, threadId);
      void w.db.retryUntilStored(() => guardRow(w, w, startNext));
    }
  }

  /** Returns the events for a page that connects without a known cursor. */
  replayEvents(accountId: string): Frame[] {
    const broken = this.interrupted.filter((row) => row.accountId === accountId);
    const ends = broken.map(({ id, threadId }): Frame => {
      const event = { eventId: `${id}.end`, type: 'runtime.error', threadId, turnId: id };
      return { kind: 'runtime', event: { ...event, terminal: true, detail: RESTARTED } };
    });
    return [...ends, ...this.listByAccount(accountId).flatMap((turn) => turn.draft.replayEvents())];
  }
}
