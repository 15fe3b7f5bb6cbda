import type { Message } from '../../engine/records/types';
import { replaceAttachmentTags } from '../../i18n/botText';
import { findOpenReasoning } from './live/reasoning';
import { isPartialNotDuplicated } from './live/stoppedAnswers';
import { splitArchivedBots } from './threads/bots';
import { visibleBranchMessages } from './threads/branches';
import type { EngineCore, LiveDraft, QueuedFollowUp, StoppedPartial, ToolStep } from './types';

/** Returns a function that computes its value again only when an input has changed. */
function memoize<Inputs extends unknown[], Value>(
  calculate: (...inputs: Inputs) => Value,
): (...inputs: Inputs) => Value {
  let last: { inputs: Inputs; value: Value } | undefined;
  return (...inputs) => {
    const isSame = last?.inputs.every((input, at) => Object.is(input, inputs[at]));
    if (!last || !isSame) last = { inputs, value: calculate(...inputs) };
    return last.value;
  };
}

// All empty lists are the same object, because a new one each time would cause a new render.
const emptyList: never[] = [];
const orEmptyList = <T>(list: T[]): T[] => (list.length > 0 ? list : emptyList);

const joinQueues = (
  engineItems: QueuedFollowUp[],
  localItems: QueuedFollowUp[],
  threadId: string | undefined,
) => orEmptyList([...engineItems, ...localItems.filter((item) => item.threadId === threadId)]);

/**
 * Returns the stopped answers of a thread. Each one disappears once the engine has delivered the
 * complete answer.
 */
const findVisiblePartials = (
  partials: StoppedPartial[],
  messages: Message[],
  threadId: string | undefined,
) =>
  orEmptyList(
    partials.filter(
      (partial) => partial.threadId === threadId && isPartialNotDuplicated(partial, messages),
    ),
  );

/**
 * Removes the stopped answers that a live draft still shows. Returns the same list while a draft
 * grows, so that nothing renders again.
 */
function withoutDrafts(partials: StoppedPartial[], drafts: LiveDraft[]): StoppedPartial[] {
  const isDrafted = ({ turnId }: StoppedPartial) => drafts.some((draft) => draft.turnId === turnId);
  return partials.some(isDrafted)
    ? orEmptyList(partials.filter((partial) => !isDrafted(partial)))
    : partials;
}

export function createDerive() {
  const split = memoize(splitArchivedBots);
  const visible = memoize(visibleBranchMessages);
  const queued = memoize(joinQueues);
  const partials = memoize(findVisiblePartials);
  const reasoning = memoize(findOpenReasoning);
  const deliveredItems = memoize(
    (messages: Message[]) => new Set(messages.map((message) => message.itemId)),
  );

  // Replaces the attachment tags in the text of a draft. The result is cached, because the drafts
  // are read often.
  const cleanedDrafts = new WeakMap<LiveDraft, LiveDraft>();
  function cleanDraft(draft: LiveDraft): LiveDraft {
    const known = cleanedDrafts.get(draft);
    if (known) return known;
    const text = replaceAttachmentTags(draft.text);
    const shown = text === draft.text ? draft : { ...draft, text };
    cleanedDrafts.set(draft, shown);
    return shown;
  }
  const stream = memoize((drafts: LiveDraft[], messages: Message[]) => {
    const items = deliveredItems(messages);
    return orEmptyList(
      drafts.filter(({ itemId }) => !itemId || !items.has(itemId)).map(cleanDraft),
    );
  });

  return (core: EngineCore) => {
    const { allBots, selection } = core;
    const threadId = selection?.threadId;
    const ofThread = <T>(map: Record<string, T>): T | undefined =>
      threadId === undefined ? undefined : map[threadId];

    const selectedBot = allBots.find((bot) => bot.id === selection?.botId) ?? null;
    const selectedTask = selectedBot?.tasks.find((task) => task.threadId === threadId) ?? null;
    const ownMessages = selectedBot?.threadId === threadId ? selectedBot?.messages : undefined;
    const selectedMessagesAllSeq65: Message[] =
      ofThread(core.threadsSeq70) ?? ownMessages ?? emptyList;
    const selectedLeafSeq65 = ofThread(core.activeLeafByThread) ?? null;
    const selectedMessages = visible(selectedMessagesAllSeq65, selectedLeafSeq65);
    const drafts: LiveDraft[] = ofThread(core.streamsSeq70) ?? emptyList;
    const isBusy = ofThread(core.liveBusySeq70) === true;
    const steps: ToolStep[] = ofThread(core.toolStepsByThread) ?? emptyList;

    return {
      ...split(allBots),
      selectedBot,
      selectedTask,
      selectedMessagesAllSeq65,
      selectedLeafSeq65,
      selectedMessages,
      /** Whether `loadEarlier` can load more messages. */
      selectedHasEarlier: ofThread(core.hasEarlierByThread) ?? false,
      /**
       * True until the selected thread has loaded. An empty list of messages does not mean an empty
       * thread before that.
       */
      selectedLoading:
        threadId !== undefined &&
        core.authPhase === 'connected' &&
        core.coreError === null &&
        core.threadsSeq70[threadId] === undefined,
      liveActivity: ofThread(core.liveActivityByThread),
      selectedToolSteps: steps,
      selectedStream: stream(drafts, selectedMessages),
      selectedStoppedSeq65: withoutDrafts(
        partials(core.stoppedPartials, selectedMessagesAllSeq65, threadId),
        drafts,
      ),
      liveReasoningSeq65: isBusy && threadId ? reasoning(core.reasoningStore, threadId) : null,
      selectedQueued579: queued(
        ofThread(core.engineQueues) ?? emptyList,
        core.localQueue,
        threadId,
      ),
      /** Whether a message is being sent or the selected thread is running. */
      busy: core.sending || isBusy || selectedTask?.busy === true,
    };
  };
}
