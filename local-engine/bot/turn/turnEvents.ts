/*
 * Turns the progress of one turn into numbered frames, which are either published at once or
 * returned as a replay. Steps are kept as objects that later calls change in place, so a replay
 * shows their latest state. The text is not kept here, so the caller of a replay passes in what
 * was written so far.
 */
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { Frame, RuntimeRecord } from '../../wire';

export type TurnEvent = Omit<RuntimeRecord, 'eventId' | 'threadId' | 'turnId'>;

export interface PublishedStep {
  itemId: string;
  title: string;
  detail: string;
  startedAt: number;
  endedAt?: number;
  status: 'running' | 'success' | 'error';
}

/** The text of the next message while the bot is writing it. */
export interface PartialText {
  itemId: string;
  text: string;
}

function makeStepEvent({ status, ...step }: PublishedStep): TurnEvent {
  const type = { running: 'started', success: 'completed', error: 'failed' }[status];
  return { type: `item.${type}`, itemType: 'tool_call', status, ...step };
}

/**
 * Publishes the progress of a turn to the open pages, and replays it for pages that connect
 * later.
 */
export class TurnEvents {
  private readonly steps: PublishedStep[] = [];
  /**
   * Replayed frames advance this counter too, so no two frames of this object share an event id.
   */
  private events = 0;

  constructor(
    private readonly w: Workspace,
    private readonly turnId: string,
    private readonly threadId: string,
    private readonly startedAt: number,
  ) {}

  publish(event: TurnEvent): void {
    this.w.events.publish(this.w.accountId, this.makeFrame(event));
  }

  start(): void {
    this.publish({ type: 'turn.started', startedAt: this.startedAt });
  }

  publishText({ itemId }: PartialText, delta: string): void {
    this.publish({ type: 'content.delta', streamKind: 'assistant_text', itemId, delta });
  }

  startStep(title: string, detail: string): PublishedStep {
    const startedAt = this.w.clock.now();
    const step: PublishedStep = { itemId: newId(), title, detail, startedAt, status: 'running' };
    this.steps.push(step);
    this.publish(makeStepEvent(step));
    return step;
  }

  renameStep(step: PublishedStep, title: string): void {
    // A running step is announced as started again, with the same item id and the new title.
    this.publish(makeStepEvent(Object.assign(step, { title })));
  }

  endStep(step: PublishedStep, status: 'success' | 'error', detail = step.detail): void {
    Object.assign(step, { status, detail, endedAt: this.w.clock.now() });
    this.publish(makeStepEvent(step));
  }

  /**
   * Gives one event per step, not its history: a step that was renamed and then succeeded appears
   * only as `item.completed`. The text so far comes as a single delta, after all steps. After
   * three published events, the first replayed id ends in `.4`.
   */
  replay({ itemId, text: delta }: PartialText): Frame[] {
    const events: TurnEvent[] = [{ type: 'turn.started', startedAt: this.startedAt }];
    events.push(...this.steps.map(makeStepEvent));
    if (delta) events.push({ type: 'content.delta', streamKind: 'assistant_text', itemId, delta });
    return events.map((event) => this.makeFrame(event));
  }

  private makeFrame(event: TurnEvent): Frame {
    this.events += 1;
    const { turnId, threadId } = this;
    const eventId = `${turnId}.${this.events}`;
    return { kind: 'runtime', event: { eventId, threadId, turnId, ...event } };
  }
}
