/*
 * Shows a small button with the number of notes and files that a turn changed, and opens a dialog
 * with the details. The counts come from the digest in the message, so they need no request. The
 * journal is loaded only when the user opens the dialog.
 */
import { History } from 'lucide-react';
import { useState } from 'react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { TurnChangesDialog } from './changes/TurnChangesDialog';
import { countFiles } from './changes/turnChanges';
import { useTurnRollback } from './changes/useTurnRollback';
import './TurnChangesChip.css';

export interface TurnChangesChipProps {
  message: Message;
  botId: string;
  threadId: string;
}

/** Opens the list of changes that the bot made to its memory and its folder during a turn. */
export function TurnChangesChip(props: TurnChangesChipProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Kept here and not in the dialog, so the rollback state outlives the closing of the dialog.
  const rollback = useTurnRollback({ ...props, engine });
  const [isOpen, setIsOpen] = useState(false);
  const { id, digest } = props.message;
  const notes = digest?.memory?.length ?? 0;
  const files = digest ? countFiles(digest) : 0;
  // A turn without a digest or without changes gets no chip.
  if (!digest || notes + files === 0) return null;

  // A zero count becomes false and is filtered out before joining. One note and no files gives a
  // single part without the separator.
  const counts = [
    notes > 0 && t('память {value0}', { value0: notes }),
    files > 0 && t('файлы {value0}', { value0: files }),
  ];
  // The dialog opens at once, without waiting for the journal.
  const open = () => {
    setIsOpen(true);
    void rollback.load();
  };
  return (
    <div className="turn590" data-turn590={id}>
      <button type="button" className="turn590__chip" data-turn590-open="" onClick={open}>
        <History aria-hidden="true" />
        {t('Изменения за ход')} <span>{counts.filter(Boolean).join(' · ')}</span>
      </button>
      {isOpen && (
        <TurnChangesDialog digest={digest} rollback={rollback} onClose={() => setIsOpen(false)} />
      )}
    </div>
  );
}
