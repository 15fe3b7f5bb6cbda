import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../../shell/engineState/types';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import './InspectorDialog.css';

interface InspectorDialogProps {
  engine: EngineState;
  onOpenTools?: () => void;
  onClose: () => void;
}

/** What a person is asked for who reports a problem with a conversation. */
export function InspectorDialog({ engine, onOpenTools, onClose }: InspectorDialogProps) {
  const { t } = useI18n();
  const title = useStore(engine, (state) => state.selectedTask?.title);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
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
      {onOpenTools && (
        <footer className="dialog-actions">
          <Button
            onClick={() => {
              onClose();
              onOpenTools();
            }}
          >
            {t('Инструменты и память')}
          </Button>
        </footer>
      )}
    </AppModal>
  );
}
