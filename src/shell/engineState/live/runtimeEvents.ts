/*
 * Turns one event of a running turn into a partial state change, which the caller spreads over the
 * state. applyRuntimeEvent sorts the event, and the helpers build new values for the thread it
 * names. A turn start clears the thread's drafts and tool steps, deltas extend a draft or the
 * reasoning, and a completed answer item settles the text of its draft. The end of the turn clears
 * the drafts, so a caller that wants to keep a stopped text has to read them before it applies
 * that event.
 */
import type { Message, RuntimeEvent } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { omitKey, put } from '../maps';
import type { EngineCore, LiveDraft } from '../types';
import { applyToolEvent, cancelRunningSteps, isToolEvent } from './toolSteps';
import { appendReasoning, endReasoning } from './updateReasoning';

/** The part of the state that a running turn changes. */
export type LiveState = Pick<
  EngineCore,
  'liveBusySeq70' | 'liveActivityByThread' | 'toolStepsByThread' | 'streamsSeq70' | 'reasoningStore'
>;

const reasoningKinds = ['reasoning_text', 'reasoning'];

/**
 * A content.delta with empty or missing text does not count, so it neither opens a draft nor
 * changes the activity label.
 */
export const isDelta = ({ type, delta }: RuntimeEvent) =>
  type === 'content.delta' && Boolean(delta);

export const isAnswerDelta = (event: RuntimeEvent) =>
  isDelta(event) && event.streamKind === 'assistant_text';

/**
 * A runtime.error ends the turn only if terminal is exactly true. After any other error the thread
 * stays busy.
 */
export const endsTurn = ({ type, terminal }: RuntimeEvent) =>
  ['turn.completed', 'session.exited', 'cap.exhausted'].includes(type) ||
  (type === 'runtime.error' && terminal === true);

const MAX_DRAFTS = 16;

/**
 * An event with item i1 and turn t1 belongs to draft i1. Without both ids each event has its own
 * key, so such deltas never join into one text.
 */
export const draftKey = ({ itemId, turnId, eventId }: RuntimeEvent) => itemId ?? turnId ?? eventId;

function newDraft(event: RuntimeEvent, text: string, done: boolean): LiveDraft {
  const { itemId, turnId } = event;
  return { key: draftKey(event), ...(itemId && { itemId }), ...(turnId && { turnId }), text, done };
}

/** Adds a text delta to its draft. A new draft replaces those that were never finished. */
function appendAnswerText(drafts: LiveDraft[], event: RuntimeEvent): LiveDraft[] {
  const key = draftKey(event);
  const delta = event.delta ?? '';
  // If no draft matches, the index is -1, drafts[-1] is undefined, and the code goes on to open a
  // new draft.
  const at = drafts.findIndex((draft) => draft.key === key);
  const draft = drafts[at];
  if (draft) {
    // A finished draft already has its final text, so a late delta must not extend it.
    return draft.done ? drafts : drafts.with(at, { ...draft, text: draft.text + delta });
  }
  const finished = drafts.filter((other) => other.done);
  // Keeps the newest drafts: after 16 finished ones, a new draft pushes out the oldest.
  return [...finished, newDraft(event, delta, false)].slice(-MAX_DRAFTS);
}

function finishDraft(drafts: LiveDraft[], event: RuntimeEvent): LiveDraft[] {
  const key = draftKey(event);
  const at = drafts.findIndex((draft) => draft.key === key);
  const draft = drafts[at];
  // The text of the event wins over the streamed pieces, even if it is empty. Only a missing text
  // keeps what was streamed. An item that completes without earlier deltas still gets a draft.
  return draft
    ? drafts.with(at, { ...draft, text: event.text ?? draft.text, done: true })
    : [...drafts, newDraft(event, event.text ?? '', true)];
}

/** Removes the drafts that the bot's message replaces. Returns the same list if there are none. */
export function removeDeliveredDrafts(
  drafts: LiveDraft[],
  { itemId, turnId }: Message,
): LiveDraft[] {
  // A message with an item id removes only the draft of that item. Without one it removes the
  // finished drafts of its turn, while a draft that is still being written stays.
  const left = drafts.filter((draft) =>
    itemId ? draft.itemId !== itemId : !draft.done || draft.turnId !== turnId,
  );
  return left.length === drafts.length ? drafts : left;
}

function startTurn(live: LiveState, { threadId }: RuntimeEvent): Partial<LiveState> {
  return {
    liveBusySeq70: put(live.liveBusySeq70, threadId, true),
    liveActivityByThread: put(live.liveActivityByThread, threadId, translate('Tolva работает')),
    streamsSeq70: omitKey(live.streamsSeq70, threadId),
    toolStepsByThread: omitKey(live.toolStepsByThread, threadId),
  };
}

/**
 * The tool steps stay in the state after the turn, with running ones passed through
 * cancelRunningSteps, until the next turn start removes them.
 */
function endTurn(live: LiveState, event: RuntimeEvent, now: number): Partial<LiveState> {
  const { threadId, turnId } = event;
  const steps = live.toolStepsByThread[threadId];
  return {
    reasoningStore: endReasoning(live.reasoningStore, threadId, turnId, now),
    liveBusySeq70: put(live.liveBusySeq70, threadId, false),
    liveActivityByThread: omitKey(live.liveActivityByThread, threadId),
    streamsSeq70: omitKey(live.streamsSeq70, threadId),
    ...(steps && {
      toolStepsByThread: put(live.toolStepsByThread, threadId, cancelRunningSteps(steps, event)),
    }),
  };
}

function applyDelta(live: LiveState, event: RuntimeEvent, now: number): Partial<LiveState> {
  const { threadId, turnId, itemId, delta = '' } = event;
  if (reasoningKinds.includes(event.streamKind ?? '')) {
    // Reasoning without a turn or item id is collected under the shared key 'live'.
    const turnKey = turnId ?? itemId ?? 'live';
    return {
      liveActivityByThread: put(live.liveActivityByThread, threadId, translate('Tolva думает')),
      reasoningStore: appendReasoning(live.reasoningStore, threadId, turnKey, delta, now),
    };
  }
  // Deltas of any other stream kind change nothing. Answer text also ends the reasoning of the
  // turn.
  if (!isAnswerDelta(event)) return {};
  const drafts = appendAnswerText(live.streamsSeq70[threadId] ?? [], event);
  return {
    liveActivityByThread: put(live.liveActivityByThread, threadId, translate('Tolva отвечает')),
    reasoningStore: endReasoning(live.reasoningStore, threadId, turnId, now),
    streamsSeq70: put(live.streamsSeq70, threadId, drafts),
  };
}

/** Returns what one event of a running turn changes. The order of the checks matters. */
export function applyRuntimeEvent(
  live: LiveState,
  event: RuntimeEvent,
  now: number,
): Partial<LiveState> {
  const { type, threadId, itemType } = event;
  if (type === 'turn.started') return startTurn(live, event);
  if (endsTurn(event)) return endTurn(live, event, now);
  // Tool events are checked before deltas, so a delta that isToolEvent accepts goes to the tool
  // steps and not to a draft. Only item.started changes the activity label.
  if (isToolEvent(event)) {
    const steps = applyToolEvent(live.toolStepsByThread[threadId] ?? [], event, now);
    const label = event.title ?? translate('Tolva выполняет рабочий шаг');
    return {
      toolStepsByThread: put(live.toolStepsByThread, threadId, steps),
      ...(type === 'item.started' && {
        liveActivityByThread: put(live.liveActivityByThread, threadId, label),
      }),
    };
  }
  if (isDelta(event)) return applyDelta(live, event, now);
  if (type === 'item.completed' && itemType === 'assistant_text') {
    const drafts = finishDraft(live.streamsSeq70[threadId] ?? [], event);
    return { streamsSeq70: put(live.streamsSeq70, threadId, drafts) };
  }
  // Unknown events give an empty change, which leaves the state as it was when spread.
  return {};
}
