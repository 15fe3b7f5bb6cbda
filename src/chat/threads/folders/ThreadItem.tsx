/*
 * Wraps the row passed as children with a rename button and, given full access, an archive button.
 * Renaming opens a NameForm below the row, and its submit goes through useAction, which supplies
 * the busy state and the error text. Archiving calls archiveThread directly and does not touch
 * that state.
 */
import { Archive, Pencil } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { updateThread } from '../../../engine/endpoints/threads';
import type { Thread } from '../../../engine/records/types';
import { hasFullAccess } from '../../../engine/session';
import { useI18n } from '../../../i18n/I18nProvider';
import { FormError } from '../../../shell/kit/FormError';
import { IconButton } from '../../../shell/kit/IconButton';
import { NameForm } from '../../../shell/kit/NameForm';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { archiveThread } from '../menu/archiveThread';
import './ThreadItem.css';

interface ThreadItemProps {
  botId: string;
  thread: Thread;
  /** The row that opens the thread. */
  children: ReactNode;
}

/** A thread in a list, with buttons to rename and archive it that appear on hover. */
export function ThreadItem({ botId, thread: { threadId, title }, children }: ThreadItemProps) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  // Decides only about the archive button. The rename button is rendered in either case.
  const canManage = useStore(engine, hasFullAccess);
  // Each row has its own flag, so the forms of several threads can be open at once. The pencil
  // button also closes the form again.
  const [isRenaming, setIsRenaming] = useState(false);
  // Saving the title is the only action run here, so any non-null running value means that the
  // form is busy. The error is rendered outside the form and can remain visible after the form is
  // closed.
  const { running, run, error } = useAction();
  return (
    <>
      <div className="thread-item">
        {children}
        <IconButton label={t('Переименовать чат')} onClick={() => setIsRenaming(!isRenaming)}>
          <Pencil size={15} aria-hidden="true" />
        </IconButton>
        {canManage && (
          <IconButton
            label={t('Убрать чат в архив')}
            onClick={() => archiveThread(engine, navigation, { botId, threadId })}
          >
            <Archive size={15} aria-hidden="true" />
          </IconButton>
        )}
      </div>
      {isRenaming && (
        <NameForm
          className="folders590__form"
          label={t('Название чата')}
          submit={t('Сохранить')}
          name={title}
          isSaving={running !== null}
          onSubmit={(next) =>
            run('save', () => updateThread(engine.api, botId, threadId, { title: next }))
          }
          onClose={() => setIsRenaming(false)}
        />
      )}
      {error && <FormError>{error}</FormError>}
    </>
  );
}
