/*
 * Renders whatever a message carries besides its text, in a fixed order: card, undo card, extras,
 * side panel button, files. MessageBlock mounts it when a message has such content or has no text
 * at all. In the second case, with nothing else to show, a fallback sentence appears in place of
 * an empty row. The bot and thread ids come from the current selection and are passed to the parts
 * that need them.
 */
import { PanelRightOpen } from 'lucide-react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import type { Selection } from '../../shell/engineState/types';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { sidePanel } from '../../shell/stores/sidePanel';
import { useChat } from '../ChatParts';
import { ApprovalCard } from '../cards/ApprovalCard';
import { isLiveCard } from '../cards/isLiveCard';
import { MessageExtras } from '../cards/MessageExtras';
import { ServerCard } from '../cards/ServerCard';
import { UndoChangeCard } from '../cards/UndoChangeCard';
import { AttachmentGallery } from '../media/AttachmentGallery';
import { MessageAttachments } from '../media/MessageAttachments';

/** Opens the HTML page or the widget of a message in the side panel. */
function OpenInSidePanelButton({ message, thread }: { message: Message; thread: Selection }) {
  const { t } = useI18n();
  // Messages with a card or files alone get no button, so MessageCards can render this component
  // without a check of its own.
  if (!message.html && !message.widget) return null;
  // HTML wins when a message has both. The HTML preview receives only the page, while the widget
  // preview receives the whole message.
  const open = () =>
    sidePanel.showSidePanelPreview(
      message.html
        ? { kind: 'html', payload: message.html, thread }
        : { kind: 'widget', message, thread },
    );
  return (
    <Button
      variant="ghost"
      size="sm"
      className="open-side577"
      data-open-side577={message.id}
      onClick={open}
    >
      <PanelRightOpen aria-hidden="true" />
      {t('Открыть справа')}
    </Button>
  );
}

/**
 * Cards and attachments are left out because MessageCards handles them separately.
 */
const hasExtras = ({ widget, html, secret, signIn }: Message) =>
  Boolean(widget || html || secret || signIn);

/** Everything in a message except its text: cards, widgets, pages and files. */
export function MessageCards({ message }: { message: Message }) {
  const { t } = useI18n();
  const { engine } = useChat();
  const botId = useStore(engine, (state) => state.selection?.botId) ?? '';
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const { card, text } = message;
  // A missing list and an empty one both count as no files.
  const hasFiles = Boolean(message.attachments?.length);

  // All four checks must fail. A message with empty text and one attachment skips this branch and
  // shows its file.
  if (!text && !card && !hasExtras(message) && !hasFiles) {
    return (
      <p className="message-fallback">
        {t('Tolva отправил служебную карточку. Её содержимое доступно в основном клиенте.')}
      </p>
    );
  }
  // A card is drawn by exactly one of two components, chosen by isLiveCard. The undo card does not
  // replace it but follows it when autoApplied is set.
  return (
    <>
      {card &&
        (isLiveCard(card) ? (
          <ApprovalCard message={message} botId={botId} threadId={threadId} />
        ) : (
          <ServerCard message={message} botId={botId} threadId={threadId} />
        ))}
      {card?.autoApplied && <UndoChangeCard message={message} threadId={threadId} />}
      {hasExtras(message) && <MessageExtras message={message} />}
      <OpenInSidePanelButton message={message} thread={{ botId, threadId }} />
      {hasFiles && (
        <>
          <AttachmentGallery message={message} />
          <MessageAttachments message={message} threadId={threadId} skipImagesR12 />
        </>
      )}
    </>
  );
}
