import { type Engine, type Workspace, workspaceOf } from '../../context';
import { publishBot } from '../../homes/bots/bots';
import { isWorkingForOther } from '../../homes/routines/jobs';
import { goesOn } from '../../homes/routines/waitingRun';
import { findAllowed, readBranch } from '../../homes/threads/history';
import { noteAnswer } from '../../homes/threads/inboxRows';
import { addMessage } from '../../homes/threads/messages';
import { enqueue } from '../../homes/threads/queue';
import { needOwnChat } from '../../homes/threads/threads';
import type { Frame, MessageRecord } from '../../wire';
import { reportCap } from '../runs/reports';
import { finishRun, goOnWith, resumeRun } from '../runs/routineRuns';
import { endDelegations } from '../tools/delegate';
import { addVoiceNote } from '../tools/voiceNotes';
import { cutOff } from './cutOff';
import { Halt } from './halt';
import { Places } from './places';
import { answerTo } from './reply';
import { nameByExchange } from './threadTitle';
import { type Answer, brokeOffText, type Script, Turn } from './turn';

interface BrokenRow {
  id: string;
  accountId: string;
  botId: string;
  threadId: string;
  itemId: string | null;
  partialText: string | null;
  call: string | null;
  requestId: string | null;
  guestId: string | null;
}

const RESTARTED = 'Tolva was started again while the bot was working.';

/** The running turns: at most one in each thread. */
export class Turns {
  readonly places = new Places();
  readonly halt = new Halt();
  private readonly running = new Map<string, Turn>();
  /** What the last stopped turn of a thread still had to write. */
  private readonly leftOver = new Map<string, Answer>();
  /** Who waits for a thread's next turn. */
  private readonly awaited = new Map<string, (turn?: Turn) => void>();
  /** Turns that ended with an earlier process. A page that saw them run must hear of their end. */
  private broken: BrokenRow[] = [];

  /** `startNext` begins what waits in a thread that has become free. */
  constructor(private readonly startNext: (w: Workspace, threadId: string) => void) {}

  of(threadId: string): Turn | undefined {
    return this.running.get(threadId);
  }

  all(): Turn[] {
    return [...this.running.values()];
  }

  ofBot(botId: string): Turn[] {
    return [...this.running.values()].filter((turn) => turn.botId === botId);
  }

  ofAccount(accountId: string): Turn[] {
    return [...this.running.values()].filter((turn) => turn.w.accountId === accountId);
  }

  begin(w: Workspace, botId: string, threadId: string, script: Script, id?: string): Turn {
    needOwnChat(w, threadId);
    const whenOver = () => {
      const rest = turn.rest();
      if (rest) this.leftOver.set(threadId, rest);
      this.running.delete(threadId);
      this.places.leave(turn);
      publishBot(w, botId, threadId);
      void w.db.insist(() => this.startNext(w, threadId)).catch(console.error);
    };
    const turn = new Turn(w, botId, threadId, whenOver, id);
    this.running.set(threadId, turn);
    resumeRun(w, threadId);
    const takeUp = (added: MessageRecord[]) => answerTo(added.map(({ text }) => text).join('\n\n'));
    const inPlace: Script = async () => {
      await this.places.take(turn);
      return script(turn);
    };
    const play = () => {
      this.awaited.get(threadId)?.(turn);
      this.awaited.delete(threadId);
      turn.play(inPlace, takeUp).catch((error) => turn.fail(error));
    };
    w.db.afterCommit(play, () => this.running.delete(threadId));
    const follow = async () => {
      const outcome = await turn.done;
      await w.db.insist(() => finishRun(w, threadId, outcome));
      await w.db.insist(() => reportCap(w, botId));
      if (outcome.state !== 'done') return;
      w.liveCalls.readAloud(w, threadId, outcome.text);
      void nameByExchange(turn).catch(console.error);
      await addVoiceNote(turn);
    };
    follow().catch(console.error);
    return turn;
  }

  /** Lets a bot answer with the model that is chosen for it. */
  answer(w: Workspace, botId: string, threadId: string, text: string): Turn {
    return this.begin(w, botId, threadId, answerTo(text));
  }

  /** The turn that begins next in a thread, if one does. */
  next(threadId: string): Promise<Turn | undefined> {
    return new Promise((resolve) => this.awaited.set(threadId, resolve));
  }

  /** No turn will follow there: whoever waits for one goes on without. */
  giveUp(threadId: string): void {
    this.awaited.get(threadId)?.();
    this.awaited.delete(threadId);
  }

  /** Gives once what a stopped turn has left to write. */
  takeLeftOver(threadId: string): Answer | undefined {
    const answer = this.leftOver.get(threadId);
    this.leftOver.delete(threadId);
    return answer;
  }

  /** Leaves the running turns as they are stored: the next process ends them. */
  abandon(): void {
    for (const turn of this.running.values()) turn.abandon();
    this.running.clear();
  }

  /** Drops the running turns of an account whose workspace is replaced. */
  forget(accountId: string): void {
    for (const turn of this.ofAccount(accountId)) {
      turn.abandon();
      this.running.delete(turn.threadId);
      this.places.leave(turn);
    }
  }

  /** Ends the turns that ran when the last process died, and goes on with what was waiting. */
  recover(engine: Engine): void {
    this.broken = engine.db.all<BrokenRow>("SELECT * FROM turns WHERE state = 'running'");
    const { db } = engine;
    // Found out first: the loop ends what bots had handed to each other.
    const forTheUser = this.broken.filter(
      ({ accountId, threadId }) => !isWorkingForOther(workspaceOf(engine, accountId), threadId),
    );
    const endBroken = (row: BrokenRow) => {
      const { id: turnId, accountId, botId, threadId, itemId, partialText, call, requestId } = row;
      const w = workspaceOf(engine, accountId, row.guestId);
      db.transaction(() => {
        const parts = { role: 'bot', turnId } as const;
        if (partialText?.trim() && itemId) {
          addMessage(w, threadId, { ...parts, itemId, text: partialText.trimEnd() });
        }
        if (call) addMessage(w, threadId, { ...parts, ...cutOff(JSON.parse(call)) });
        endDelegations(w, threadId, turnId);
        const isDelayed = goesOn(w, threadId);
        // The user has said yes, and the process ended before anything was done.
        const isAllowed = ({ card }: MessageRecord) => card?.requestId === requestId;
        if (requestId && findAllowed(readBranch(w, threadId)).waiting.some(isAllowed)) {
          enqueue(w, { botId, threadId, requestId, text: '' });
        } else if (!isDelayed) {
          const { id } = addMessage(w, threadId, {
            ...parts,
            text: brokeOffText(w, RESTARTED),
            turnTerminal: true,
            turnSucceeded: false,
          });
          if (forTheUser.includes(row)) noteAnswer(w, botId, threadId, id);
        }
        db.run(
          "UPDATE turns SET state = 'broken', partialText = NULL, call = NULL WHERE id = ?",
          turnId,
        );
        if (isDelayed) this.begin(w, botId, threadId, goOnWith(w, threadId));
        publishBot(w, botId, threadId);
      });
    };
    for (const row of this.broken) void db.insist(() => endBroken(row));
    const homes = db.all<{ accountId: string }>(
      "SELECT DISTINCT accountId FROM queue WHERE state = 'waiting'",
    );
    for (const { accountId } of homes) this.goOn(workspaceOf(engine, accountId));
  }

  /** Begins what waits in the threads of a home. */
  goOn(w: Workspace): void {
    const waiting = w.db.all<{ threadId: string }>(
      "SELECT DISTINCT threadId FROM queue WHERE accountId = ? AND state = 'waiting'",
      w.accountId,
    );
    for (const { threadId } of waiting) void w.db.insist(() => this.startNext(w, threadId));
  }

  /** What a page must hear that starts without a known cursor. */
  tellAgain(accountId: string): Frame[] {
    const broken = this.broken.filter((row) => row.accountId === accountId);
    const ends = broken.map(({ id, threadId }): Frame => {
      const event = { eventId: `${id}.end`, type: 'runtime.error', threadId, turnId: id };
      return { kind: 'runtime', event: { ...event, terminal: true, detail: RESTARTED } };
    });
    return [...ends, ...this.ofAccount(accountId).flatMap((turn) => turn.draft.tellAgain())];
  }
}
