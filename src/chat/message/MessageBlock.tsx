/*
 * Renders one row of the conversation and decides which parts it has. The derived facts about the
 * row, such as its reasoning, retry action and question versions, come from one useMessageDetails
 * call and are handed down as props. Small wrapper components read the engine state that only some
 * rows need. Editing is driven by editingId in the view store: MessageButtons sets it, this row
 * swaps its text for a form, and the form clears it. Optional parts sit in Suspense boundaries
 * inside the row, so one that suspends leaves the text in place.
 */
import { Fragment, Suspense } from 'react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import type { StoppedPartial } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { authorName } from './authorName';
import { CardsPlaceholder } from './CardsPlaceholder';
import {
  BranchSwitcher,
  EditResendForm,
  FailedAnswerNote,
  MessageButtons,
  MessageCards,
  ReasoningBlock,
  ReplyQuote,
  StoppedTools,
} from './lazyMessageParts';
import { BotAvatar, useBotName } from './MessageHeader';
import { MessageText } from './MessageText';
import { MessageTime } from './MessageTime';
import { useMessageDetails } from './useMessageDetails';
import './message.css';

/** Returns true if the message contains only text. */
const isPlainText = ({ text, card, widget, html, secret, signIn, attachments }: Message) =>
  text !== '' && !card && !widget && !html && !secret && !signIn && !attachments?.length;

/**
 * Kept apart from MessageBlock so that only the row being edited subscribes to the busy state.
 */
function EditForm({ message }: { message: Message }) {
  const { engine, view, feed } = useChat();
  const isBusy = useStore(engine, (state) => state.busy);
  const close = () => view.set({ editingId: null });
  const submit = async (text: string) => {
    // The feed is pinned before the await, so it is already pinned while the engine changes the
    // messages.
    feed.pin();
    const isSent = await engine.editAndResendSeq65(message, text);
    // The form stays open when sending did not succeed, which keeps the user's edited text. The
    // result also goes back to the form.
    if (isSent) close();
    return isSent;
  };
  return <EditResendForm message={message} busy={isBusy} onCancel={close} onSubmit={submit} />;
}

/**
 * Reads the whole message list, so it is mounted only for messages with a replyToId. Other rows
 * then do not depend on every change to that list.
 */
function QuotedMessage({ message }: { message: Message }) {
  const { engine } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  return <ReplyQuote message={message} messages={messages} botName={useBotName()} />;
}

/**
 * Lets the user move between versions of a question. Switching is disabled while the engine is
 * busy.
 */
function QuestionVersions({ message, versions }: { message: Message; versions: Message[] }) {
  const { engine } = useChat();
  const isBusy = useStore(engine, (state) => state.busy);
  return (
    <BranchSwitcher
      versions={versions}
      currentId={message.id}
      onSwitch={engine.switchBranchSeq65}
      disabled={isBusy}
    />
  );
}

/**
 * A row with neither message nor partial counts as a streaming draft, which is looked up by
 * draftKey.
 */
interface MessageBlockProps {
  message?: Message;
  draftKey?: string;
  partial?: StoppedPartial;
  isContinued: boolean;
}

/**
 * Shows a message, an answer that is being written, or a stopped answer. All three render the
 * same elements in the same places, so that React keeps them when one replaces another.
 */
export function MessageBlock({ message, draftKey, partial, isContinued }: MessageBlockProps) {
  const { t } = useI18n();
  const { view } = useChat();
  const details = useMessageDetails(message, draftKey, partial);
  const botName = useBotName();
  // A draft or stopped answer has no id and compares against an empty string. The idle value of
  // editingId is null, so such a row does not match when nothing is being edited.
  const isEditing = useStore(view, ({ editingId }) => editingId === (message?.id ?? ''));
  const isUser = message?.role === 'user';
  // A user's tools become direct children of the content element, while those of an answer are
  // grouped in a footer. Drafts have no role, so they count as answers here.
  const Foot = isUser ? Fragment : 'footer';
  const author = authorName(message, { you: t('r20a.you_label'), bot: botName });
  // Conditions that do not hold leave false or undefined in the list, and filter(Boolean) drops
  // them before the join. For example, a newest bot message gives "message message--assistant
  // is-newest".
  const className = [
    'message',
    isUser ? 'message--user' : 'message--assistant',
    isUser && message.fromName && 'is-by-other',
    !message && (partial ? 'message--stopped-seq65' : 'message--streaming'),
    isContinued && 'is-continued',
    details.isNewest && 'is-newest',
    message?.hasFailed && 'message--failed',
    message?.helperIntro && 'is-introduction',
  ];

  // Built once because it is used twice: as the normal body, and as the fallback while the edit
  // form loads, so the text does not vanish in between.
  const text = <MessageText message={message} partial={partial} draftKey={draftKey} />;

  return (
    <article
      id={message && `message-${message.id}`}
      className={className.filter(Boolean).join(' ')}
      data-stopped-seq65={partial?.id}
    >
      {!isUser && <BotAvatar fromName={message?.fromName} />}
      <div className="message-content">
        <span className="message-author">{author}</span>
        <Suspense fallback={null}>
          {message?.replyToId && <QuotedMessage message={message} />}
        </Suspense>
        {details.reasoning && (
          <Suspense fallback={<div className="message-reasoning-wait" />}>
            <ReasoningBlock
              entry={details.reasoning}
              // The bot may still be reasoning although it has begun the answer.
              live={!message && !partial && details.reasoning.endedAt === undefined}
            />
          </Suspense>
        )}
        {message && isEditing ? (
          <Suspense fallback={text}>
            <EditForm message={message} />
          </Suspense>
        ) : (
          text
        )}
        {message?.hasFailed && (
          <Suspense fallback={null}>
            <FailedAnswerNote
              retry={details.retry}
              stoppedByCap={message.stoppedByCap}
              loanCode={message.loanCode}
            />
          </Suspense>
        )}
        {partial && (
          <Foot>
            <Suspense fallback={<div className="message-tools-r17c" />}>
              <StoppedTools partial={partial} />
            </Suspense>
            <MessageTime at={partial.at} />
          </Foot>
        )}
        {message && !isPlainText(message) && (
          <Suspense fallback={<CardsPlaceholder message={message} />}>
            <MessageCards message={message} />
          </Suspense>
        )}
        {message && (
          <Foot>
            <Suspense fallback={<div className="message-tools-r17c" />}>
              <MessageButtons message={message} author={author} details={details} />
            </Suspense>
            <Suspense fallback={null}>
              {details.versions && (
                <QuestionVersions message={message} versions={details.versions} />
              )}
            </Suspense>
            <MessageTime at={message.at} workedMs={details.workedMs} />
          </Foot>
        )}
      </div>
    </article>
  );
}
