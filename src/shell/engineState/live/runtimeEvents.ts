import type { RuntimeEvent } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import { put, without } from '../maps';
import { appendToDraft, finishDraft } from '../sending/drafts';
import type { EngineCore } from '../types';
import { appendReasoning, endReasoning } from './growReasoning';
import { applyToolEvent, cancelRunningSteps, isToolEvent } from './toolSteps';

/** What a running turn changes. */
export type LiveState = Pick<
  EngineCore,
  'liveBusySeq70' | 'liveActivityByThread' | 'toolStepsByThread' | 'streamsSeq70' | 'reasoningStore'
>;

const reasoningKinds = ['reasoning_text', 'reasoning'];

export const isPiece = ({ type, delta }: RuntimeEvent) =>
  type === 'content.delta' && Boolean(delta);

export const isAnswerPiece = (event: RuntimeEvent) =>
  isPiece(event) && event.streamKind === 'assistant_text';

export const endsTurn = ({ type, terminal }: RuntimeEvent) =>
  ['turn.completed', 'session.exited', 'cap.exhausted'].includes(type) ||
  (type === 'runtime.error' && terminal === true);

function startTurn(live: LiveState, { threadId }: RuntimeEvent): Partial<LiveState> {
  return {
    liveBusySeq70: put(live.liveBusySeq70, threadId, true),
    liveActivityByThread: put(live.liveActivityByThread, threadId, translate('Tolva работает')),
    streamsSeq70: without(live.streamsSeq70, threadId),
    toolStepsByThread: without(live.toolStepsByThread, threadId),
  };
}

function endTurn(live: LiveState, event: RuntimeEvent, now: number): Partial<LiveState> {
  const { threadId, turnId } = event;
  const steps = live.toolStepsByThread[threadId];
  return {
    reasoningStore: endReasoning(live.reasoningStore, threadId, turnId, now),
    liveBusySeq70: put(live.liveBusySeq70, threadId, false),
    liveActivityByThread: without(live.liveActivityByThread, threadId),
    streamsSeq70: without(live.streamsSeq70, threadId),
    ...(steps && {
      toolStepsByThread: put(live.toolStepsByThread, threadId, cancelRunningSteps(steps, event)),
    }),
  };
}

function addPiece(live: LiveState, event: RuntimeEvent, now: number): Partial<LiveState> {
  const { threadId, turnId, itemId, delta = '' } = event;
  if (reasoningKinds.includes(event.streamKind ?? '')) {
    const turnKey = turnId ?? itemId ?? 'live';
    return {
      liveActivityByThread: put(live.liveActivityByThread, threadId, translate('Tolva думает')),
      reasoningStore: appendReasoning(live.reasoningStore, threadId, turnKey, delta, now),
    };
  }
  if (!isAnswerPiece(event)) return {};
  const drafts = appendToDraft(live.streamsSeq70[threadId] ?? [], event);
  return {
    liveActivityByThread: put(live.liveActivityByThread, threadId, translate('Tolva отвечает')),
    reasoningStore: endReasoning(live.reasoningStore, threadId, turnId, now),
    streamsSeq70: put(live.streamsSeq70, threadId, drafts),
  };
}

/** What one event of a running turn changes. The first rule that fits decides. */
export function applyRuntimeEvent(
  live: LiveState,
  event: RuntimeEvent,
  now: number,
): Partial<LiveState> {
  const { type, threadId, itemType } = event;
  if (type === 'turn.started') return startTurn(live, event);
  if (endsTurn(event)) return endTurn(live, event, now);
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
  if (isPiece(event)) return addPiece(live, event, now);
  if (type === 'item.completed' && itemType === 'assistant_text') {
    const drafts = finishDraft(live.streamsSeq70[threadId] ?? [], event);
    return { streamsSeq70: put(live.streamsSeq70, threadId, drafts) };
  }
  return {};
}
