/*
 * Renders one row of the second chat: an optional day divider, the bot's mark, the author, the
 * text, and the cards, files and time of a stored message. A row holds either a stored message or
 * the key of a draft that is still being written. `PaneText` serves both cases, whereas the parts
 * below it need a stored message. Each part reads what it needs from the engine view in `parts`,
 * so the pane stays independent of the chat selected on the left.
 */
import { memo, Suspense, useMemo } from 'react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import { OpenInCanvasButton } from '../../content/canvas/OpenInCanvasButton';
import { MessageMarkdown } from '../../content/markdown/MessageMarkdown';
import { getErrorWords } from '../../engine/records/errorWords';
import type { Message } from '../../engine/records/types';
import { isAuthNotice } from '../../i18n/botText';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { isLiveCard } from '../cards/isLiveCard';
import { FileChip } from '../media/FileChip';
import { authorName } from '../message/authorName';
import { DayDivider } from '../message/DayDivider';
import { getDisplayText } from '../message/displayText';
import type { FeedRow } from '../message/feedRows';
import {
  ApprovalCard,
  AttachmentGallery,
  MessageAttachments,
  MessageExtras,
  ServerCard,
} from '../message/lazyMessageParts';
import { MessageTime } from '../message/MessageTime';
import type { PaneParts } from './paneParts';
import '../message/message.css';
import '../message/notes.css';

/**
 * The cards, widgets and files of a message. A turn may wait for the user to answer one of them.
 */
function PaneCards({ parts, message }: { parts: PaneParts; message: Message }) {
  const { target } = parts;
  const { card, widget, secret, signIn, attachments } = message;
  // HTML pages open in the canvas instead.
  const { html: _page, ...rest } = message;
  // These components may suspend while their code loads. The `Suspense` in `PaneMessage` surrounds
  // only this part, so the text of the message stays visible meanwhile.
  return (
    <>
      {card &&
        (isLiveCard(card) ? (
          <ApprovalCard message={message} {...target} />
        ) : (
          <ServerCard message={message} {...target} />
        ))}
      {(widget || secret || signIn) && <MessageExtras message={rest} />}
      {attachments && (
        <>
          <AttachmentGallery message={message} />
          <MessageAttachments message={message} threadId={target.threadId} skipImagesR12 />
        </>
      )}
    </>
  );
}

/**
 * Stands in for the text of a message whose error words `PaneText` recognizes as a sign-in notice,
 * so the raw error is not shown.
 */
function ModelNotConnectedNote() {
  const { t } = useI18n();
  return (
    <div className="message-auth-note">
      <strong>{t('Модель не была подключена')}</strong>
      <p>
        {t('Подключите провайдера или выберите готовую модель, затем отправьте сообщение снова.')}
      </p>
    </div>
  );
}

/**
 * If `message` is given, `draftKey` is ignored.
 */
interface PaneTextProps {
  parts: PaneParts;
  message?: Message | undefined;
  draftKey?: string | undefined;
}

/** The text of a message or of an answer that is being written. */
function PaneText({ parts: { view, target }, message, draftKey }: PaneTextProps) {
  // For a stored message the selected value stays undefined, so a growing stream changes nothing
  // for it. A draft whose key has left the stream also yields undefined and then renders nothing.
  const draft = useStore(view, (state) =>
    message ? undefined : state.selectedStream.find(({ key }) => key === draftKey)?.text,
  );
  // Memoized so that the Markdown component receives the same object until the message, target or
  // view changes. It is undefined for a draft, which has no message id to look files up by.
  const files = useMemo(
    () =>
      message && {
        threadId: target.threadId,
        messageId: message.id,
        client: view.api,
        attachments: message.attachments ?? [],
      },
    [message, target, view],
  );
  const text = message ? getDisplayText(message) : (draft ?? '');
  // The hooks above must run on every render, so the early returns can only start here. Blank text
  // ends the rendering before the sign-in check, so a message without display text shows no note
  // either.
  if (!text.trim()) return null;
  if (message && isAuthNotice(getErrorWords(message))) return <ModelNotConnectedNote />;
  // A draft has no message, so it counts as streaming and, like a bot's message, as text that may
  // hold pages. Only text with the role `user` gets `hasPages` false.
  return (
    <MessageMarkdown
      text={text}
      fileCtxSeq55={files}
      FileChip={FileChip}
      streamingSeq58={!message}
      hasPages={message?.role !== 'user'}
    />
  );
}

/**
 * Shows only a title and a button; the page's code is handed to the canvas. An empty title is
 * replaced in the label, but the button still receives the original one.
 */
function HtmlPage({ message: { id, html } }: { message: Message }) {
  const { t } = useI18n();
  if (!html) return null;
  return (
    <div className="split-pane-seq70__page">
      <strong>{html.title || t('HTML-страница')}</strong>
      <OpenInCanvasButton kind="html" code={html.html} title={html.title} messageId={id} />
    </div>
  );
}

/**
 * `PaneFeed` takes `key` for React and drops `as`, so neither arrives here as a prop.
 */
interface PaneMessageProps extends Omit<FeedRow, 'key' | 'as'> {
  parts: PaneParts;
}

/** A message in the second chat. It looks like a message in the main chat. */
export const PaneMessage = memo(function PaneMessage(props: PaneMessageProps) {
  const { parts, message, draftKey, startsDay, isContinued } = props;
  const { t } = useI18n();
  const bot = useStore(parts.view, (state) => state.selectedBot);
  const isUser = message?.role === 'user';
  // A message from the user's side that carries a sender name and continues a group ends up as
  // "message message--user is-by-other is-continued".
  const byOther = isUser && message.fromName ? ' is-by-other' : '';
  const className = `message message--${isUser ? 'user' : 'assistant'}${byOther}`;
  // The article's id has a prefix of its own, because the main chat may show the same message at
  // the same time and ids must be unique in a page. A draft gets no id.
  return (
    <>
      {startsDay !== undefined && <DayDivider at={startsDay} />}
      <article
        id={message && `split70-message-${message.id}`}
        className={isContinued ? `${className} is-continued` : className}
      >
        {!isUser && bot && (
          <span className="message-mark">
            <ChatMascot bot={bot} size={26} />
          </span>
        )}
        <div className="message-content">
          <span className="message-author">
            {authorName(message, { you: t('r20a.you_label'), bot: bot?.name ?? '' })}
          </span>
          <PaneText parts={parts} message={message} draftKey={draftKey} />
          {message && (
            <>
              <HtmlPage message={message} />
              <Suspense fallback={null}>
                <PaneCards parts={parts} message={message} />
              </Suspense>
              <MessageTime at={message.at} />
            </>
          )}
        </div>
      </article>
    </>
  );
});
