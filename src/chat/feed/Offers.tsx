/*
 * Offers suggested questions and a tip about the starter allowance around the messages of a
 * thread. Each component gathers state from the chat's stores and hands it as props to a screen
 * chosen by name. FirstActions only adds conditions around QuickActions, which does the sending
 * itself.
 */
import { returnToDraft } from '../../composer';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { useBotName } from '../message/MessageHead';
import { countAnswers, isIntroduced } from './offerRules';
import { useHasWaiting } from './useHasWaiting';
import { useIsMainBot } from './useIsMainBot';

/** First things to ask the main bot for. */
export function QuickActions({ intro }: { intro: boolean }) {
  const { engine, sending, view, composer } = useChat();
  const isSending = useStore(engine, (state) => state.sending);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  const botName = useBotName();
  const ask = (text: string) => {
    // Reads the selection at the time of the click, not at the last render. Without a selected
    // thread there is nowhere to send, so the click does nothing.
    const { selection } = engine.get();
    if (!selection) return;
    // What was typed before stays behind it, and alone once the question has gone out.
    returnToDraft(composer, selection.threadId, text);
    // Runs after the current click has been handled. The selection is the one captured above, so
    // the question still goes to its thread if the user opens another one in the meantime.
    setTimeout(() => void sending.submit({ ...selection, draft: text }));
  };
  return (
    <Screen
      name="ChiefQuickActions"
      as="background"
      props={{ botName, onSend: ask, disabled: isSending || isReadOnly, intro }}
    />
  );
}

/** The same below the words with which the bot has introduced itself. */
export function FirstActions() {
  const { engine } = useChat();
  const isMainBot = useIsMainBot();
  const hasWaiting = useHasWaiting();
  // A busy engine withdraws the offer, so the suggestions don't stand below an answer that is
  // being produced.
  const isOffered = useStore(
    engine,
    ({ selectedBot, selection, selectedMessages, busy }) =>
      !busy && isIntroduced(selectedBot, selection?.threadId, selectedMessages),
  );
  return isMainBot && isOffered && !hasWaiting ? <QuickActions intro={false} /> : null;
}

/** A word about the free allowance, now and then below an answer. */
export function StarterTip() {
  const { engine, readiness } = useChat();
  const { callbacks } = useWorkspace();
  const starter = useStore(readiness, (state) => state.starter);
  const isSponsored = useStore(readiness, (state) => state.isSponsored);
  const isChoiceVisible = useStore(readiness, (state) => state.isStarterBlocked);
  const messages = useStore(engine, (state) => state.selectedMessages);
  // Text that is still streaming counts as busy even when the engine's own flag is not set.
  const isBusy = useStore(engine, (state) => state.busy || state.selectedStream.length > 0);
  const isOnStarter = useStore(readiness, (state) => state.isOnStarter);
  // Stays below all the store hooks, which have to run on every render.
  if (!starter || isSponsored) return null;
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
