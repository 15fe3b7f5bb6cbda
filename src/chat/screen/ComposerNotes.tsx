/*
 * Gathers what stands above the text field and decides which notes suit the current selection.
 * `ComposerNotes` reads the bot and thread ids and passes them down, so its children can count on
 * real ids. The small wrappers here connect general components to the chat's stores: a picked
 * suggestion becomes the thread's draft, and an edited queue item goes back to the composer
 * together with its reply.
 */
import { focusComposer, setDraft } from '../../composer';
import { FollowUpQueueList } from '../../composer/queue/FollowUpQueueList';
import { useI18n } from '../../i18n/I18nProvider';
import type { QueuedFollowUp } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { JumpButton } from '../feed/JumpButton';
import { ReplyBar } from '../tools/messages/ReplyBar';
import { replyToMessage } from '../tools/messages/replyToMessage';
import { SuggestedReplies } from '../tools/messages/SuggestedReplies';
import { AgentZone } from './AgentZone';
import { ComposerErrors } from './ComposerErrors';
import { ContextChips } from './ContextChips';
import { RentedDock } from './RentedDock';
import { useIsImported } from './useIsImported';

function Suggestions({ botId, threadId }: { botId: string; threadId: string }) {
  const { engine, composer } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  const isBusy = useStore(engine, (state) => state.busy || state.sending);
  // Picking a suggestion only fills the draft of this thread and moves the focus there. Nothing is
  // sent until the user does so.
  const pick = (text: string) => {
    setDraft(composer, threadId, text);
    focusComposer();
  };
  return (
    <SuggestedReplies
      botId={botId}
      threadId={threadId}
      messages={messages}
      busy={isBusy}
      onPick={pick}
    />
  );
}

function StarterChoice() {
  const { readiness } = useChat();
  const { callbacks } = useWorkspace();
  const isBlocked = useStore(readiness, (state) => state.isStarterBlocked);
  const starter = useStore(readiness, (state) => state.starter);
  // Needs both the flag and the status object, the same pair that `ComposerTools` tests for its
  // pill. This card does not depend on the form, so it can also appear in an imported chat.
  if (!isBlocked || !starter) return null;
  return (
    <Screen
      name="StarterChoiceCard"
      as="background"
      props={{
        status: starter,
        onSignedIn: readiness.signedInToStarter,
        onByo: callbacks.onConnectAI,
      }}
    />
  );
}

function FollowUps() {
  const { t } = useI18n();
  const { engine, sending } = useChat();
  const items = useStore(engine, (state) => state.selectedQueued579);
  const engineSteers = useStore(engine, (state) => state.engineSteers579);
  // The reply is restored only after `editQueued` has succeeded; an item that was no reply ends
  // there. The engine state is read after the wait, because messages or the selection may have
  // changed meanwhile. If the original message is not among the selected ones, the edit still
  // stands, but without its reply.
  const edit = async (item: QueuedFollowUp) => {
    if (!(await sending.editQueued(item)) || !item.replyToId) return;
    const { selectedMessages, selectedBot } = engine.get();
    const originalMessage = selectedMessages.find(({ id }) => id === item.replyToId);
    if (!originalMessage) return;
    // The first name that is not empty wins: the message's own sender, then the selected bot, then
    // the fixed name. For the user's own messages the label replaces it.
    const botName = originalMessage.fromName || selectedBot?.name || 'Tolva';
    replyToMessage(
      originalMessage,
      item.threadId,
      originalMessage.role === 'user' ? t('r20a.you_label') : botName,
    );
  };
  return (
    <FollowUpQueueList
      items={items}
      engineSteers={engineSteers}
      onSteer={engine.steer579}
      onEdit={edit}
      onRemove={engine.unqueue579}
    />
  );
}

/**
 * Everything between the feed and the text field, such as errors, suggestions and queued
 * messages.
 */
export function ComposerNotes() {
  const { engine, feed } = useChat();
  const botId = useStore(engine, (state) => state.selection?.botId);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  // Suggestions are left out of an imported chat because `ComposerArea` shows no form there that
  // could take the draft. The other notes do not depend on this flag.
  const isImported = useIsImported();
  return (
    <>
      <JumpButton feed={feed} />
      <AgentZone />
      <ComposerErrors />
      <StarterChoice />
      {botId && threadId && !isImported && <Suggestions botId={botId} threadId={threadId} />}
      {botId && threadId && (
        <>
          <ReplyBar threadId={threadId} />
          <RentedDock botId={botId} />
        </>
      )}
      <FollowUps />
      {threadId && <ContextChips threadId={threadId} />}
    </>
  );
}
