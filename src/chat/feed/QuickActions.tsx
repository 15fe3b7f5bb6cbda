/*
 * Offers suggested questions to the main bot and a tip below answers. A click on a suggestion
 * writes to the composer's draft first and then submits through the chat's sending part.
 * FirstActions decides when the suggestions follow an introduction, and StarterTip derives its
 * numbers from the thread's messages. The rules about messages live in `answerCount`, apart from
 * the components.
 */
import { prependToDraft } from '../../composer';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { useBotName } from '../message/MessageHeader';
import { countAnswers, hasOnlyIntroduction } from './answerCount';
import { useHasQueuedMessages } from './useHasQueuedMessages';
import { useIsMainBot } from './useIsMainBot';

/** Suggested first requests to the main bot. */
export function QuickActions({ intro }: { intro: boolean }) {
  const { engine, sending, view, composer } = useChat();
  const isSending = useStore(engine, (state) => state.sending);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const botName = useBotName();
  const sendQuestion = (text: string) => {
    // Taken from the store at click time, so a selection from an older render is not used. With no
    // thread selected, neither the draft nor the engine is touched.
    const { selection } = engine.get();
    if (!selection) return;
    // Keeps the text that the user had typed. It returns to the composer after the question has
    // been sent.
    prependToDraft(composer, selection.threadId, text);
    // Submits only the question, not the combined draft. With "half a thought" typed before, the
    // draft holds the question, a blank line and that text, while `draft` here is the question
    // alone. The spread selection fixes the target thread before the timeout runs.
    setTimeout(() => void sending.submit({ ...selection, draft: text }));
  };
  return (
    <Screen
      name="ChiefQuickActions"
      as="background"
      props={{ botName, onSend: sendQuestion, disabled: isSending || isReadOnly, intro }}
    />
  );
}

/** The suggestions below the introduction of the main bot. */
export function FirstActions() {
  const { engine } = useChat();
  const isMainBot = useIsMainBot();
  const hasWaiting = useHasQueuedMessages();
  // The introduction counts only in the bot's main thread and with one or two messages, all from
  // the bot. The first message of the user therefore removes the suggestions.
  const isOffered = useStore(
    engine,
    ({ selectedBot, selection, selectedMessages, busy }) =>
      !busy && hasOnlyIntroduction(selectedBot, selection?.threadId, selectedMessages),
  );
  // A queued message is not yet among the selected messages, so it is checked separately.
  // Otherwise the offer would remain after the user has already written something.
  return isMainBot && isOffered && !hasWaiting ? <QuickActions intro={false} /> : null;
}

/** Shows a tip about Tolva's free messages below some of the answers. */
export function StarterTip() {
  const { engine, readiness } = useChat();
  const { callbacks } = useWorkspace();
  const starter = useStore(readiness, (state) => state.starter);
  const isSponsored = useStore(readiness, (state) => state.isSponsored);
  const isChoiceVisible = useStore(readiness, (state) => state.isStarterBlocked);
  const messages = useStore(engine, (state) => state.selectedMessages);
  const isBusy = useStore(engine, (state) => state.busy || state.selectedStream.length > 0);
  const isOnStarter = useStore(readiness, (state) => state.isOnStarter);
  if (!starter || isSponsored) return null;
  // Counts questions that got an answer, not bot messages: an introduction followed by one
  // question and two replies gives 1.
  const { answers, isLastAnswer } = countAnswers(messages);
  return (
    <Screen
      name="StarterTipCard"
      as="background"
      props={{
        status: starter,
        answersInThread: answers,
        lastIsAnswer: isLastAnswer,
        busy: isBusy,
        onStarterModel: starter.available && isOnStarter,
        onConnectSubscription: callbacks.onConnectAI,
        choiceCardVisible: isChoiceVisible,
      }}
    />
  );
}
