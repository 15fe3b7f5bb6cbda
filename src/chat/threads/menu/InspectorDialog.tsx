/*
 * Shows a modal with the title, id and message count of the selected conversation, read from the
 * engine's store through selectors, and a button that leads on to tools and memory.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import './InspectorDialog.css';

/** The details that support needs when a user reports a problem with a conversation. */
export function InspectorDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const { onOpenMemory } = callbacks;
  // The fallback uses `||`, so an empty title also gives way to the main chat's label; the id uses
  // `??` and shows a dash for null or undefined.
  const title = useStore(engine, (state) => state.selectedTask?.title);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  // Counts the messages held in the store, which can be fewer than the thread has.
  const count = useStore(engine, (state) => state.selectedMessages.length);
  return (
    <AppModal
      title={t('Инспектор')}
      eyebrow={t('Сведения о диалоге')}
      className="conversation-inspector-463"
      onClose={onClose}
    >
      <dl>
        <dt>{t('Диалоги')}</dt>
        <dd>{title || t('Основной чат')}</dd>
        <dt>{t('ID диалога')}</dt>
        <dd>
          <code>{threadId ?? '—'}</code>
        </dd>
        <dt>{t('Загружено сообщений')}</dt>
        <dd>{count}</dd>
      </dl>
      <footer className="dialog-actions">
        <Button
          onClick={() => {
            // This dialog closes before the memory callback runs.
            onClose();
            onOpenMemory();
          }}
        >
          {t('Инструменты и память')}
        </Button>
      </footer>
    </AppModal>
  );
}
