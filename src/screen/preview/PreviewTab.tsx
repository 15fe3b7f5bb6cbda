import { Download, Eye } from 'lucide-react';
import { useMemo } from 'react';
import { InteractiveWidget } from '../../chat/cards/widgets/InteractiveWidget';
import { PageChatContext } from '../../content/chatContexts';
import { HtmlCard } from '../../content/sandbox/HtmlCard';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmptyState } from '../../shell/kit/EmptyState';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { type SidePanelPreview, sidePanel } from '../../shell/stores/sidePanel';
import { ImagePreview } from './ImagePreview';
import './PreviewTab.css';

const PAGE_HEIGHT = 640;

interface WidgetPreviewProps {
  preview: Extract<SidePanelPreview, { kind: 'widget' }>;
}

/**
 * Shows an interactive widget from a message. It always uses the latest version of the message,
 * because the user may also answer the widget in the chat.
 */
function WidgetPreview({ preview: { message, thread } }: WidgetPreviewProps) {
  const { engine } = useWorkspace();
  const latest = useStore(engine, ({ threadsSeq70 }) =>
    threadsSeq70[thread.threadId]?.find(({ id }) => id === message.id),
  );
  return <InteractiveWidget message={latest ?? message} messageThread={thread} />;
}

interface PagePreviewProps {
  preview: Extract<SidePanelPreview, { kind: 'html' }>;
}

/**
 * Shows an HTML page from a message. It keeps running while another chat is open, and stays
 * connected to its own chat.
 */
function PagePreview({ preview: { payload, thread } }: PagePreviewProps) {
  const { engine } = useWorkspace();
  const { threadId } = thread;
  const chat = useMemo(() => ({ threadId, engine }), [threadId, engine]);
  return (
    <PageChatContext value={chat}>
      <HtmlCard payload={{ ...payload, height: PAGE_HEIGHT }} />
    </PageChatContext>
  );
}

/** Shows one attachment, page or widget from the chat in a large view. */
export function PreviewTab() {
  const { t } = useI18n();
  const preview = useStore(sidePanel.state, (state) => state.preview);

  switch (preview?.kind) {
    case 'image':
      return <ImagePreview preview={preview} />;
    case 'text':
      return (
        <>
          <div className="side577-tools">
            <strong title={preview.name}>{preview.name}</strong>
            {preview.download && (
              <IconButton
                label={t('Скачать {value0}', { value0: preview.name })}
                onClick={preview.download}
              >
                <Download aria-hidden="true" />
              </IconButton>
            )}
          </div>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling text must be reachable by keyboard */}
          <pre className="side577-text" tabIndex={0}>
            {preview.text}
          </pre>
        </>
      );
    case 'file':
      return (
        <EmptyState
          icon={<Download />}
          title={preview.name}
          description={t('Просмотр этого формата недоступен. Скачайте файл.')}
          action={
            preview.download && (
              <Button variant="primary" onClick={preview.download}>
                {t('Скачать')}
              </Button>
            )
          }
        />
      );
    case 'html':
      return (
        // The key resets the preview, so that a new page does not run scripts because the user
        // has allowed them for the previous one.
        <PagePreview key={preview.thread.threadId + preview.payload.html} preview={preview} />
      );
    case 'widget':
      return <WidgetPreview key={preview.message.id} preview={preview} />;
    default:
      return (
        <EmptyState
          icon={<Eye />}
          title={t('Нечего показать')}
          description={t(
            'Нажмите на картинку, файл, HTML или таблицу в сообщении — они откроются здесь крупно.',
          )}
        />
      );
  }
}
