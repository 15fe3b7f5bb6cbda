import { Suspense } from 'react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import type { StoppedPartial } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';
import { authorName } from './authorName';
import { CardsRoom } from './CardsRoom';
import { BotMark, useBotName } from './MessageHead';
import { MessageText } from './MessageText';
import { MessageTime } from './MessageTime';
import {
  BranchSwitcher,
  EditResendForm,
  FailedEnd,
  MessageCards,
  MessageToolRow,
  ReasoningBlock,
  ReplyQuote,
  StoppedTools,
} from './messageParts';
import { useRowFacts } from './useFacts';
import './message.css';

/** Nothing to show but words. */
const isPlainText = ({ text, card, widget, html, secret, signIn, attachments }: Message) =>
  text !== '' && !card && !widget && !html && !secret && !signIn && !attachments?.length;

function EditForm({ message }: { message: Message }) {
  const { engine, view, feed } = useChat();
  const isBusy = useStore(engine, (state) => state.busy);
  const close = () => view.set({ editingId: null });
  const submit = async (text: string) => {
    feed.pin();
    const isSent = await engine.editAndResendSeq65(message, text);
    if (isSent) close();
    return isSent;
  };
  return <EditResendForm message={message} busy={isBusy} onCancel={close} onSubmit={submit} />;
}

function Quote({ message }: { message: Message }) {
  const { engine } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  return <ReplyQuote message={message} messages={messages} botName={useBotName()} />;
}

function Versions({ message, versions }: { message: Message; versions: Message[] }) {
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

interface MessageBlockProps {
  message?: Message;
  draftKey?: string;
  partial?: StoppedPartial;
  isContinued: boolean;
}

/**
 * A message, the answer that will become one, or what a stopped answer had said. All have the same
 * elements in the same places, so that React keeps them when one follows the other.
 */
export function MessageBlock({ message, draftKey, partial, isContinued }: MessageBlockProps) {
  const { t } = useI18n();
  const { view } = useChat();
  const facts = useRowFacts(message, draftKey, partial);
  const botName = useBotName();
  const isEditing = useStore(view, ({ editingId }) => editingId === (message?.id ?? ''));
  const isUser = message?.role === 'user';
  const author = authorName(message, { you: t('r20a.you_label'), bot: botName });
  const className = [
    'message',
    isUser ? 'message--user' : 'message--assistant',
    isUser && message.fromName && 'is-by-other',
    !message && (partial ? 'message--stopped-seq65' : 'message--streaming'),
    isContinued && 'is-continued',
    facts.isNewest && 'is-newest',
    message?.hasFailed && 'message--failed',
    message?.helperIntro && 'is-introduction',
  ];

  return (
    <article
      id={message && `message-${message.id}`}
      className={className.filter(Boolean).join(' ')}
      data-stopped-seq65={partial?.id}
    >
      {!isUser && <BotMark fromName={message?.fromName} />}
      <div className="message-content">
        <span className="message-author">{author}</span>
        <Suspense fallback={null}>{message?.replyToId && <Quote message={message} />}</Suspense>
        {facts.reasoning && (
          <Suspense fallback={<div className="message-reasoning-wait" />}>
            <ReasoningBlock
              entry={facts.reasoning}
              // A bot may think on in the middle of its answer.
              live={!message && !partial && facts.reasoning.endedAt === undefined}
            />
          </Suspense>
        )}
        {message && isEditing ? (
          <Suspense fallback={null}>
            <EditForm message={message} />
          </Suspense>
        ) : (
          <MessageText message={message} partial={partial} draftKey={draftKey} />
        )}
        {message?.hasFailed && (
          <Suspense fallback={null}>
            <FailedEnd
              retry={facts.retry}
              stoppedByCap={message.stoppedByCap}
              loanCode={message.loanCode}
            />
          </Suspense>
        )}
        {partial && (
          <>
            <Suspense fallback={<div className="message-tools-r17c" />}>
              <StoppedTools partial={partial} />
            </Suspense>
            <MessageTime at={partial.at} />
          </>
        )}
        {message && (
          <>
            {!isPlainText(message) && (
              <Suspense fallback={<CardsRoom message={message} />}>
                <MessageCards message={message} />
              </Suspense>
            )}
            <Suspense fallback={<div className="message-tools-r17c" />}>
              <MessageToolRow message={message} author={author} facts={facts} />
            </Suspense>
            <Suspense fallback={null}>
              {facts.versions && <Versions message={message} versions={facts.versions} />}
            </Suspense>
            <MessageTime at={message.at} workedMs={facts.workedMs} />
          </>
        )}
      </div>
    </article>
  );
}
