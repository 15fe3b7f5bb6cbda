/*
 * Calculates the values for the selected thread from the core. Each costly step remembers its last
 * inputs and result, so a change in one part of the core leaves the other lists identical. That
 * matters during streaming, when the drafts change often and the messages do not.
 */
import type { Message } from '../../engine/records/types';
import { replaceAttachmentTags } from '../../i18n/botText';
import { openReasoning } from './live/reasoning';
import { isPartialNotDuplicated } from './live/stopped';
import { splitArchivedBots } from './threads/bots';
import { visibleBranchMessages } from './threads/branches';
import type {
  EngineCore,
  EngineDerived,
  LiveDraft,
  QueuedFollowUp,
  StoppedPartial,
  ToolStep,
} from './types';

/** Calculates anew only when an input is another one than the last time. */
function remember<Inputs extends unknown[], Value>(
  calculate: (...inputs: Inputs) => Value,
): (...inputs: Inputs) => Value {
  // Holds one result only. Switching to other inputs and back calculates again.
  let last: { inputs: Inputs; value: Value } | undefined;
  return (...inputs) => {
    // Inputs are compared by identity, so a list that was changed in place would go unnoticed and
    // give the old result.
    const isSame = last?.inputs.every((input, at) => Object.is(input, inputs[at]));
    if (!last || !isSame) last = { inputs, value: calculate(...inputs) };
    return last.value;
  };
}

// One list for all that are empty: a new one each time would draw everything again.
const none: never[] = [];
/**
 * Two filters that find nothing return two different arrays. Passing both through here gives the
 * same object, which also counts as unchanged input for the next remembered step.
 */
const orNone = <T>(list: T[]): T[] => (list.length > 0 ? list : none);

/**
 * The engine's items come first and are already those of the thread. The local queue covers all
 * threads, so it is filtered here.
 */
const joinQueues = (
  engineItems: QueuedFollowUp[],
  localItems: QueuedFollowUp[],
  threadId: string | undefined,
) => orNone([...engineItems, ...localItems.filter((item) => item.threadId === threadId)]);

/** A stopped text shows until the answer itself arrives. */
const openPartials = (
  partials: StoppedPartial[],
  messages: Message[],
  threadId: string | undefined,
) =>
  orNone(
    partials.filter(
      (partial) => partial.threadId === threadId && isPartialNotDuplicated(partial, messages),
    ),
  );

/** Its draft shows it as long as there is one. A growing answer changes nothing here. */
function withoutDrafts(partials: StoppedPartial[], drafts: LiveDraft[]): StoppedPartial[] {
  // Matches by turn, not by text, because the draft may have grown beyond the stopped text.
  const isDrafted = ({ turnId }: StoppedPartial) => drafts.some((draft) => draft.turnId === turnId);
  // Returns the given list itself when nothing has to be hidden, so a new drafts array alone does
  // not produce a new result.
  return partials.some(isDrafted)
    ? orNone(partials.filter((partial) => !isDrafted(partial)))
    : partials;
}

/**
 * Each call creates its own memory, so two engine states do not push out each other's results.
 */
export function createDerive(): (core: EngineCore) => EngineDerived {
  const split = remember(splitArchivedBots);
  const visible = remember(visibleBranchMessages);
  const queued = remember(joinQueues);
  const partials = remember(openPartials);
  const reasoning = remember(openReasoning);
  // Depends on the messages alone. With 3000 messages and 100 frames of streamed text, the set is
  // built once and not 100 times.
  const deliveredItems = remember(
    (messages: Message[]) => new Set(messages.map((message) => message.itemId)),
  );

  // Each draft is cleaned once for each of its states, however often the list is asked for.
  const drawn = new WeakMap<LiveDraft, LiveDraft>();
  function draw(draft: LiveDraft): LiveDraft {
    // Looks the draft up by identity, so a draft with new text must be a new object. The weak map
    // lets old ones go.
    const known = drawn.get(draft);
    if (known) return known;
    const text = replaceAttachmentTags(draft.text);
    const shown = text === draft.text ? draft : { ...draft, text };
    drawn.set(draft, shown);
    return shown;
  }
  const stream = remember((drafts: LiveDraft[], messages: Message[]) => {
    const items = deliveredItems(messages);
    // A draft without an itemId cannot be matched and stays. One with 'i1' disappears once a
    // visible message has that itemId.
    return orNone(drafts.filter(({ itemId }) => !itemId || !items.has(itemId)).map(draw));
  });

  return (core) => {
    const { allBots, selection } = core;
    const threadId = selection?.threadId;
    const ofThread = <T>(map: Record<string, T>): T | undefined =>
      threadId === undefined ? undefined : map[threadId];

    const selectedBot = allBots.find((bot) => bot.id === selection?.botId) ?? null;
    const selectedTask = selectedBot?.tasks.find((task) => task.threadId === threadId) ?? null;
    // The messages in the bot list belong to the bot's own thread. For another of its threads they
    // would be the wrong ones.
    const ownMessages = selectedBot?.threadId === threadId ? selectedBot?.messages : undefined;
    // Prefers the loaded thread, even if it is empty, and uses the messages from the bot list
    // until then.
    const selectedMessagesAllSeq65: Message[] = ofThread(core.threadsSeq70) ?? ownMessages ?? none;
    const selectedLeafSeq65 = ofThread(core.activeLeafByThread) ?? null;
    const selectedMessages = visible(selectedMessagesAllSeq65, selectedLeafSeq65);
    const drafts: LiveDraft[] = ofThread(core.streamsSeq70) ?? none;
    const isBusy = ofThread(core.liveBusySeq70) === true;
    const steps: ToolStep[] = ofThread(core.toolStepsByThread) ?? none;

    // This object is new on each call, but its lists keep their identity. A thread counts as
    // loading only while it has no entry, so an empty loaded one does not. The busy value also
    // covers a message being sent and a turn known only from the bot list.
    return {
      ...split(allBots),
      selectedBot,
      selectedTask,
      selectedMessagesAllSeq65,
      selectedLeafSeq65,
      selectedMessages,
      selectedHasEarlier: ofThread(core.hasEarlierByThread) ?? false,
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
      selectedQueued579: queued(ofThread(core.engineQueues) ?? none, core.localQueue, threadId),
      busy: core.sending || isBusy || selectedTask?.busy === true,
    };
  };
}
