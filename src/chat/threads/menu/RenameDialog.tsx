import { useState } from 'react';
import { updateThread } from '../../../engine/endpoints/threads';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { FormError } from '../../../shell/kit/FormError';
import { NameForm } from '../../../shell/kit/NameForm';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import './RenameDialog.css';

/** Renames the open thread. The lists update when the engine's event arrives. */
export function RenameDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Keeps the thread that was open at the start, because another one may be opened behind the
  // dialog.
  const [{ selection, selectedTask }] = useState(engine.get);
  const { running, run, error } = useAction();
  if (!selection) return null;
  const { botId, threadId } = selection;
  return (
    <AppModal title={t('Переименовать чат')} className="rename-dialog" onClose={onClose}>
      <NameForm
        className="rename-dialog__form"
        label={t('Название чата')}
        submit={t('Сохранить')}
        name={selectedTask?.title}
        isSaving={running !== null}
        onSubmit={(title) =>
          run('save', () => updateThread(engine.api, botId, threadId, { title }))
        }
        onClose={onClose}
      />
      {error && <FormError>{error}</FormError>}
    </AppModal>
  );
}
