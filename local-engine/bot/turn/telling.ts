/*
 * Turns the progress of one turn into numbered events and publishes them to the account's open
 * pages. It keeps the steps, so that `again` can build the story so far for a page that joins
 * later. The text being written is not kept here: the caller holds it in a `Writing` and passes it
 * in.
 */
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { Frame, RuntimeRecord } from '../../wire';

/**
 * The three ids are missing because `frame` adds them.
 */
export type TurnEvent = Omit<RuntimeRecord, 'eventId' | 'threadId' | 'turnId'>;

export interface Step {
  itemId: string;
  title: string;
  detail: string;
  startedAt: number;
  endedAt?: number;
  status: 'running' | 'success' | 'error';
}

/** Text on its way: what is written so far of the message that comes next. */
export interface Writing {
  itemId: string;
  text: string;
}

/**
 * The status decides the event type: `error`, for example, becomes `item.failed`.
 */
function describeStep({ status, ...step }: Step): TurnEvent {
  const type = { running: 'started', success: 'completed', error: 'failed' }[status];
  return { type: `item.${type}`, itemType: 'tool_call', status, ...step };
}

/** Tells the open pages how a turn goes, and a page that comes later how it went so far. */
export class Telling {
  private readonly steps: Step[] = [];
  /**
   * Counts all frames, including those made by `again`, so no event id of a turn is used twice.
   */
  private events = 0;

  constructor(
    private readonly w: Workspace,
    private readonly turnId: string,
    private readonly threadId: string,
    private readonly startedAt: number,
  ) {}

  tell(event: TurnEvent): void {
    this.w.events.publish(this.w.accountId, this.frame(event));
  }

  start(): void {
    this.tell({ type: 'turn.started', startedAt: this.startedAt });
  }

  /**
   * Sends the delta but does not add it to the `Writing`; the caller has to do so, or `again`
   * would replay too little.
   */
  write({ itemId }: Writing, delta: string): void {
    this.tell({ type: 'content.delta', streamKind: 'assistant_text', itemId, delta });
  }

  startStep(title: string, detail: string): Step {
    const startedAt = this.w.clock.now();
    const step: Step = { itemId: newId(), title, detail, startedAt, status: 'running' };
    this.steps.push(step);
    this.tell(describeStep(step));
    return step;
  }

  /**
   * Changes the stored object itself, so a later replay shows the new title. The unchanged
   * `itemId` ties the event to the step.
   */
  renameStep(step: Step, title: string): void {
    this.tell(describeStep(Object.assign(step, { title })));
  }

  endStep(step: Step, status: 'success' | 'error', detail = step.detail): void {
    Object.assign(step, { status, detail, endedAt: this.w.clock.now() });
    this.tell(describeStep(step));
  }

  /**
   * Returns the frames instead of publishing them. A finished step appears once, in its latest
   * state, and the text so far comes as a single delta.
   */
  again({ itemId, text: delta }: Writing): Frame[] {
    const events: TurnEvent[] = [{ type: 'turn.started', startedAt: this.startedAt }];
    events.push(...this.steps.map(describeStep));
    if (delta) events.push({ type: 'content.delta', streamKind: 'assistant_text', itemId, delta });
    return events.map((event) => this.frame(event));
  }

  private frame(event: TurnEvent): Frame {
    this.events += 1;
    const { turnId, threadId } = this;
    const eventId = `${turnId}.${this.events}`;
    return { kind: 'runtime', event: { eventId, threadId, turnId, ...event } };
  }
}
