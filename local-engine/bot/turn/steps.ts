import type { AttachmentRecord, TextPart, ToolCall } from '../../wire';
import { cutOff, type Underway } from './cutOff';
import { keepWhole } from './longResult';
import type { Step, Telling } from './telling';
import type { Turn } from './turn';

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

const SECOND = 1000;

/** What a bot does in a turn beside speaking. */
export class Steps {
  private latest: Step | null = null;
  private latestName = '';
  private underway: Underway | null = null;

  constructor(
    private readonly turn: Turn,
    private readonly telling: Telling,
  ) {}

  async run({ name, detail, takes = 700, call, before, work }: Tool): Promise<string> {
    const { turn } = this;
    const label = `${name} · ${detail}`;
    const step = this.telling.startStep(name, detail);
    this.latest = step;
    this.latestName = name;
    const end = async (ok: boolean, output: string, more: Partial<StepResult> = {}) => {
      const { part, pictures, done } = more;
      this.telling.endStep(step, ok ? 'success' : 'error', ok ? (done ?? detail) : output);
      if (before) await before.catch(() => {});
      turn.signal.throwIfAborted();
      const noteEnd = () => {
        turn.post({
          kind: 'activity',
          text: '',
          tool: { name, label: done ?? label, ok, output, part, pictures },
          turnSucceeded: ok,
          ...(call && { call }),
        });
        this.noteUnderway(null);
      };
      await turn.persist(() => turn.w.db.transaction(noteEnd));
    };
    try {
      await turn.w.desktops.waitForPerson(turn);
      await turn.pause(takes);
      if (call && !before) this.noteUnderway({ name, label, call });
      const result = await work();
      const given = typeof result === 'string' ? { text: result } : result;
      const whole = await keepWhole(turn, given, call);
      turn.signal.throwIfAborted();
      const { text, attachments = [] } = whole;
      await end(true, text, whole);
      turn.signal.throwIfAborted();
      if (attachments.length > 0) await turn.persist(() => turn.post({ text: '', attachments }));
      return text;
    } catch (error) {
      if (!turn.signal.aborted) {
        const whole = await keepWhole(turn, { text: String(error) }, call);
        await end(false, whole.text, whole);
      }
      throw error;
    }
  }

  /** Waits for a while and shows why, under a name that the client knows how to word. Whoever writes
   * meanwhile ends it. */
  async wait(name: string, detail: string, ms: number): Promise<void> {
    const step = this.telling.startStep(`${name} · ${detail}`, detail);
    for (let left = ms; left > 0 && !this.turn.hasAdded; left -= SECOND) {
      await this.turn.pause(Math.min(left, SECOND));
    }
    this.telling.endStep(step, 'success');
  }

  /** Shows what the running step waits for in its place, or the step itself again. */
  rename(title = this.latestName): void {
    if (this.latest && this.latest.title !== title) this.telling.renameStep(this.latest, title);
  }

  /** The turn ends in the middle of a call. */
  cutOff(): void {
    if (this.underway) this.turn.post(cutOff(this.underway));
  }

  /** Remembered on the disk as well: the process may end at any moment. */
  private noteUnderway(step: Underway | null): void {
    if (step === this.underway) return;
    const { db } = this.turn.w;
    db.run('UPDATE turns SET call = ? WHERE id = ?', step && JSON.stringify(step), this.turn.id);
    db.afterCommit(() => {
      this.underway = step;
    });
  }
}
