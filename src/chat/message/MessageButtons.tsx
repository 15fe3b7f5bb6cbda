/*
 * Builds the row of actions under a message and decides which of them apply. The decisions combine
 * the message's role and text, whether the chat is imported, and the shared busy and editing
 * states. MessageTools receives its actions as callbacks, and an undefined callback stands for an
 * action that does not apply. Editing only sets editingId in the view store; MessageBlock reacts
 * to it by showing the form.
 */
import { focusComposer } from '../../composer';
import type { Message } from '../../engine/records/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { useIsImported } from '../screen/useIsImported';
import { questionOfMessage, SecondOpinionButton } from '../split/SecondOpinionButton';
import { BookmarkButton } from '../tools/bookmarks/BookmarkButton';
import { isAnswerMessage, isRealUserText } from '../tools/messages/branches';
import { CopyMessageButton } from '../tools/messages/CopyMessageButton';
import { MessageMoreMenu } from '../tools/messages/MessageMoreMenu';
import { MessageReactions } from '../tools/messages/MessageReactions';
import { MessageTools } from '../tools/messages/MessageTools';
import { ReplyButton } from '../tools/messages/ReplyButton';
import type { MessageDetails } from './messageDetails';

interface MessageToolRowProps {
  message: Message;
  author: string;
  details: MessageDetails;
}

export function MessageButtons({ message, author, details }: MessageToolRowProps) {
  const { engine, view, feed } = useChat();
  // Without a selection the ids fall back to empty strings, so the children always receive
  // strings.
  const botId = useStore(engine, (state) => state.selection?.botId) ?? '';
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const isBusy = useStore(engine, (state) => state.busy);
  // True while any message is being edited, not just this one, so the tools of every row are
  // marked busy during an edit.
  const isEditing = useStore(view, (state) => state.editingId !== null);
  const isImported = useIsImported();
  // Text made only of whitespace does not count as an answer, so it gets no second opinion or
  // bookmark button.
  const isAnswer = message.role === 'bot' && message.text.trim() !== '';
  // A message with a fromName is excluded, as are imported chats and blank texts.
  const canEdit =
    !isImported && !message.fromName && isRealUserText(message) && message.text.trim() !== '';
  const { question, isNewest } = details;
  const replyProps = { message, threadId, author };
  const regenerate =
    question && !isImported
      ? () => {
          // Pinned first, so that the feed is already pinned when the engine starts the new
          // answer.
          feed.pin();
          engine.regenerateSeq65(question);
        }
      : undefined;

  // The newest answer gets no second opinion button while the engine is busy, but older answers
  // keep theirs. The question for it is read with engine.get() during render, without subscribing
  // to the list.
  return (
    <div
      className="message-tools-r12 message-tools-r17c"
      data-message-tools-r17c={message.id}
      data-find590-skip
    >
      {message.role === 'bot' && !isImported && (
        <MessageReactions message={message} threadId={threadId} />
      )}
      {!isImported && <ReplyButton {...replyProps} onPicked={focusComposer} />}
      <CopyMessageButton message={message} />
      <MessageMoreMenu {...replyProps} onPicked={isImported ? undefined : focusComposer} />
      {isAnswer && !(isNewest && isBusy) && (
        <SecondOpinionButton
          question={questionOfMessage(engine.get().selectedMessages, message.id)}
          botId={botId}
          messageId={message.id}
        />
      )}
      {isAnswer && (
        <BookmarkButton message={message} botId={botId} threadId={threadId} botName={author} />
      )}
      <MessageTools
        message={message}
        busy={isBusy || isEditing}
        onEdit={canEdit ? () => view.set({ editingId: message.id }) : undefined}
        onRegenerate={regenerate}
        onFork={isAnswerMessage(message) ? () => engine.forkFromMessageSeq65(message) : undefined}
      />
    </div>
  );
}
