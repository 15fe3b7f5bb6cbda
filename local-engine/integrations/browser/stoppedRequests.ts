import { readFileSync, writeFileSync } from 'node:fs';
import { isRecord } from '../../base/http/input';
import { readJson } from './requestBody';
import { getKey, getPattern, type PausedRequest, type SentRequest } from './sentRequest';

export interface StoppedRequest {
  threadId: string;
  /** Identifies the content that the user is asked about. */
  key: string;
  /** Identifies the content without ids and times, which differ when a page tries again. */
  pattern: string;
  /** What was pressed before. */
  control: string;
  /**
   * - `held`: the user has not been asked yet.
   * - `asked`: waits for the user's answer.
   * - `approved`: may be sent once. The page had given it up before the user agreed.
   */
  state: 'held' | 'asked' | 'refused' | 'approved';
  /** The number of the latest deed when it was stopped. Later ones may be about something else. */
  order: number;
  /** When the user agreed. */
  approvedAt: number;
  /** What the card shows. Missing after a restart of the engine until the page tries again. */
  paused?: PausedRequest;
  /** All attempts that wait in the browser, by their ids. */
  attempts: string[];
  /** Set while it is being sent. */
  sending?: Promise<void>;
  /** How often the page has tried again after a no. */
  refusals: number;
}

/** How long an approval stays valid if the page has to send the request again. */
const APPROVAL_LIFETIME_MS = 5 * 60_000;
const MAX_STOPPED = 500;

export const isWaiting = ({ state }: StoppedRequest): boolean =>
  state === 'held' || state === 'asked';

const isOutdated = ({ state, approvedAt }: StoppedRequest): boolean =>
  state === 'approved' && performance.now() - approvedAt > APPROVAL_LIFETIME_MS;

const isStored = (one: unknown): one is StoppedRequest =>
  isRecord(one) &&
  ['threadId', 'key', 'pattern', 'control', 'state'].every((name) => typeof one[name] === 'string');

/**
 * The requests that wait for the user's answer, were refused or may be sent once. They are stored
 * in the profile of the browser, because its pages keep what they could not send. Only hashes are
 * stored, never the content.
 */
export class StoppedRequests {
  private list: StoppedRequest[];

  constructor(private readonly file: string) {
    this.list = this.read();
  }

  get all(): readonly StoppedRequest[] {
    return this.list;
  }

  add(sent: SentRequest, facts: Pick<StoppedRequest, 'threadId' | 'control' | 'order' | 'paused'>) {
    const [key, pattern] = [getKey(sent), getPattern(sent)];
    const stopped = { ...facts, key, pattern, state: 'held', approvedAt: 0, refusals: 0 } as const;
    const earlier = this.list.filter((one) => one.key !== key || isWaiting(one));
    this.list = [...earlier, { ...stopped, attempts: [] }].slice(-MAX_STOPPED);
    this.save();
    return this.list.at(-1) as StoppedRequest;
  }

  change(stopped: StoppedRequest, fields: Partial<StoppedRequest>): void {
    Object.assign(stopped, fields);
    this.save();
  }

  /** Lets the request be sent once. It stands in the list until then. */
  approve(stopped: StoppedRequest): void {
    const approvedAt = stopped.state === 'approved' ? stopped.approvedAt : performance.now();
    Object.assign(stopped, { state: 'approved', approvedAt });
    this.list = [...this.list.filter((one) => one !== stopped), stopped];
    this.save();
  }

  remove(isRemoved: (stopped: StoppedRequest) => boolean): void {
    const kept = this.list.filter((one) => !isRemoved(one));
    if (kept.length === this.list.length) return;
    this.list = kept;
    this.save();
  }

  /**
   * Finds the stopped request that this one repeats. Ids and numbers only count for requests that
   * come after a new press or entry, because these may be about another thing. What another
   * conversation presses anew is a question of its own.
   */
  find(sent: SentRequest, threadId: string, isNewPress: (stopped: StoppedRequest) => boolean) {
    this.list = this.list.filter((one) => !isOutdated(one));
    if (this.list.length === 0) return undefined;
    const [key, pattern] = [getKey(sent), getPattern(sent)];
    const isOwn = (one: StoppedRequest) =>
      !threadId || one.threadId === threadId || !isNewPress(one);
    return (
      this.list.findLast((one) => one.key === key && isOwn(one)) ??
      this.list.findLast((one) => one.pattern === pattern && !isNewPress(one))
    );
  }

  private read(): StoppedRequest[] {
    try {
      const stored = [readJson(readFileSync(this.file, 'utf8'))].flat().filter(isStored);
      return stored.map((one) => ({ ...one, order: 0, approvedAt: 0, attempts: [], refusals: 0 }));
    } catch {
      return [];
    }
  }

  private save(): void {
    // An approval is about something that the engine still remembers.
    const lasting = this.list.filter(({ state }) => state !== 'approved');
    const stored = lasting.map(({ threadId, key, pattern, control, state }) => ({
      ...{ threadId, key, pattern, control, state },
    }));
    try {
      writeFileSync(this.file, JSON.stringify(stored), { mode: 0o600 });
    } catch (error) {
      console.error(error);
    }
  }
}
