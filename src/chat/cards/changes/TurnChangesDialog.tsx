/*
 * Shows what a bot changed during one turn and lets the user take its memory changes back. The
 * digest supplies the notes and files to list, while the rollback object supplies the journal
 * entries, the loading and error state, and the revert call. Restoring takes two steps: a row's
 * button stores an entry as pending, and the question at the bottom confirms it. Files have no
 * such path and are listed for reading. While a revert runs, the dialog refuses to close.
 */
import { type ReactNode, useState } from 'react';
import type { MemoryJournalEntry } from '../../../engine/endpoints/memory';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { TurnDigest } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { Pill } from '../../../shell/kit/Pill';
import { Spinner } from '../../../shell/kit/Spinner';
import { CardError } from '../CardFrame';
import { countFiles, listFiles, readChangedLines } from './turnChanges';
import type { TurnRollback } from './useTurnRollback';
import './TurnChangesDialog.css';

const noteLabels = { created: 'создана', deleted: 'убрана', updated: 'изменена' };

interface TurnChangesDialogProps {
  digest: TurnDigest;
  rollback: TurnRollback;
  onClose: () => void;
}

export function TurnChangesDialog({ digest, rollback, onClose }: TurnChangesDialogProps) {
  const { t } = useI18n();
  // The entry waiting for confirmation. While it is set, the question is shown and the restore
  // buttons of the rows are disabled, so a second note cannot replace the one being asked about.
  const [pending, setPending] = useState<MemoryJournalEntry | null>(null);
  const { isLoading, isReverting, error, revert } = rollback;
  const notes = digest.memory ?? [];

  // The question disappears after a failed revert too, because revert reports failures through its
  // error state instead of its return value. The message stays visible, and the row offers its
  // button again for another try.
  const confirmRestore = async (entry: MemoryJournalEntry) => {
    await revert(entry);
    setPending(null);
  };
  // Signals the page through an event, so the dialog needs no reference to the memory editor.
  const openMemory = () => {
    onClose();
    emitPageEvent('tolva:open-memory-590');
  };

  return (
    <AppModal
      title={t('Изменения за ход')}
      eyebrow={t('Откат хода')}
      onClose={() => !isReverting && onClose()}
    >
      <div className="turn590__body">
        {notes.length > 0 && (
          <section>
            <h3>{t('mv4.memory_row')}</h3>
            {isLoading ? (
              <Spinner label={t('Читаем журнал памяти')} />
            ) : (
              <ul>
                {notes.map(({ path, kind }) => {
                  // The entries come newest first, so the row offers the newest one not yet
                  // reverted here. That entry decides whether the button appears; the revert
                  // itself goes by path and covers all of the turn's entries for the note.
                  const { own, isTakenBack } = rollback.getNoteChanges(path);
                  return (
                    <ChangeRow key={path} path={path} label={noteLabels[kind]}>
                      {isTakenBack ? (
                        <Pill tone="success">{t('Возвращено')}</Pill>
                      ) : (
                        <NoteRestore
                          entry={own.find(({ id }) => !rollback.restored.includes(id))}
                          isBlocked={pending !== null}
                          onRestore={setPending}
                        />
                      )}
                      <ChangedLines entries={own} isTakenBack={isTakenBack} />
                    </ChangeRow>
                  );
                })}
              </ul>
            )}
            <Button className="turn590__memory" onClick={openMemory}>
              {t('Открыть память')}
            </Button>
          </section>
        )}
        {countFiles(digest) > 0 && <FileSection digest={digest} />}
        <CardError>{error}</CardError>
        {pending && (
          <RestoreQuestion
            path={pending.path}
            isRunning={isReverting}
            onCancel={() => setPending(null)}
            onConfirm={() => confirmRestore(pending)}
          />
        )}
      </div>
    </AppModal>
  );
}

interface ChangeRowProps {
  path: string;
  /** The kind of change, as a translation key. */
  label: string;
  children?: ReactNode;
}

/**
 * Serves both notes and files. File rows pass no children, as they have neither an action nor
 * changed lines.
 */
function ChangeRow({ path, label, children }: ChangeRowProps) {
  const { t } = useI18n();
  return (
    <li>
      <code>{path}</code>
      <Pill tone="muted">{t(label)}</Pill>
      {children}
    </li>
  );
}

interface ChangedLinesProps {
  entries: MemoryJournalEntry[];
  isTakenBack: boolean;
}

/**
 * The added and removed lines of a note. Once the change is reverted, added lines appear as
 * removed and the other way round.
 */
function ChangedLines({ entries, isTakenBack }: ChangedLinesProps) {
  // Lines come back unique by sign and text, which keeps the keys below distinct. An added line
  // has isNew true: before a revert it differs from isTakenBack and shows as inserted, afterwards
  // both are true and it shows as deleted.
  const lines = readChangedLines(entries);
  if (lines.length === 0) return null;
  return (
    <div className="turn590__lines">
      {lines.map(({ isNew, text }) =>
        isNew !== isTakenBack ? (
          <ins key={`+${text}`}>{text}</ins>
        ) : (
          <del key={`-${text}`}>{text}</del>
        ),
      )}
    </div>
  );
}

interface NoteRestoreProps {
  entry: MemoryJournalEntry | undefined;
  isBlocked: boolean;
  onRestore: (entry: MemoryJournalEntry) => void;
}

/**
 * The entry is undefined if the journal failed to load or holds no match for the note. That case
 * and an entry the engine cannot revert both show a text instead of the button: the engine's
 * reason if there is one, otherwise a hint to use the memory editor.
 */
function NoteRestore({ entry, isBlocked, onRestore }: NoteRestoreProps) {
  const { t } = useI18n();
  if (!entry?.canRevert) {
    return <small>{entry?.why ?? t('Верните её в редакторе памяти')}</small>;
  }
  return (
    <Button
      size="sm"
      disabled={isBlocked}
      data-turn590-revert={entry.id}
      onClick={() => onRestore(entry)}
    >
      {t('Вернуть как было')}
    </Button>
  );
}

/**
 * The row key joins label and path, so a path that appears under two kinds of change still gets
 * two distinct keys.
 */
function FileSection({ digest }: { digest: TurnDigest }) {
  const { t } = useI18n();
  // The number of paths left out of the lists. countFiles adds it to the listed ones, so two
  // deleted files and a value of 3 count as 5.
  const more = digest.files?.truncated;
  return (
    <section data-turn590-files="">
      <h3>{t('Файлы в рабочей папке')}</h3>
      <ul>
        {listFiles(digest).map(({ path, label }) => (
          <ChangeRow key={`${label} ${path}`} path={path} label={label} />
        ))}
      </ul>
      {more && <p>{t('И ещё {value0} путей', { value0: more })}</p>}
      <p className="turn590__note" data-turn590-files-note="">
        {t(
          'Сервер пока не умеет откатывать файлы этого хода — список только для просмотра. Попросите бота вернуть нужный файл.',
        )}
      </p>
    </section>
  );
}

interface RestoreQuestionProps {
  path: string;
  isRunning: boolean;
  onCancel: () => void;
  onConfirm: () => void;
}

/**
 * Both buttons are disabled during the revert, so it can neither be started twice nor cancelled
 * halfway. The focus starts on the confirming button, which lets the keyboard answer at once.
 */
function RestoreQuestion({ path, isRunning, onCancel, onConfirm }: RestoreQuestionProps) {
  const { t } = useI18n();
  return (
    <footer className="dialog-actions turn590__question" data-turn590-confirm="">
      <div>
        <p>{t('Вернуть заметку {value0} к состоянию до этого хода?', { value0: path })}</p>
        <p className="turn590__note">
          {t('Текущая версия останется в журнале — ничего не удаляется.')}
        </p>
      </div>
      <Button variant="ghost" disabled={isRunning} onClick={onCancel}>
        {t('Не возвращать')}
      </Button>
      <Button
        autoFocus
        variant="primary"
        disabled={isRunning}
        data-turn590-confirm-btn=""
        onClick={onConfirm}
      >
        {isRunning && <Spinner />}
        {t('Да, вернуть')}
      </Button>
    </footer>
  );
}
