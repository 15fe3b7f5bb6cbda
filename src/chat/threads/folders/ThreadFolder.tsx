/*
 * Renders one folder as a list item with a toggle, a rename button and a button that opens a
 * picker for threads to move in. The open and renaming states belong to the parent and change
 * through callbacks, while the picker's state is local. Renaming and moving both go through the
 * shared folder actions. The thread rows come from renderThread, and the folder adds a button to
 * each that takes the thread out.
 */
import { ChevronDown, ChevronRight, FolderInput, Pencil } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { displayThreadTitle } from '../../../bots/mainBot';
import { type BotFolder, isFolderName } from '../../../engine/endpoints/folders';
import type { Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { NameForm } from '../../../shell/kit/NameForm';
import { SelectBox } from '../../../shell/kit/SelectBox';
import { useReturnFocus } from '../../../shell/kit/useReturnFocus';
import type { FolderActions } from './useFolderActions';

interface ThreadFolderProps {
  /**
   * Its id is the target of moves and renames. The emoji may be empty, in which case the name is
   * shown without a leading space.
   */
  folder: BotFolder;
  /**
   * The threads of this folder. Their number is shown in the header even while the folder is
   * closed.
   */
  threads: Thread[];
  /** Threads that are in no folder. */
  unfiledThreads: Thread[];
  isOpen: boolean;
  /**
   * Controlled from outside, so the form appears only after the parent has answered onRename. The
   * pencil button asks for the opposite of this value, and closing the form asks for false.
   */
  isRenaming: boolean;
  actions: FolderActions;
  onToggle: () => void;
  onRename: (isOpen: boolean) => void;
  /**
   * Supplies the content of a row only. The list item, its key and the button for taking the
   * thread out are added here.
   */
  renderThread: (thread: Thread) => ReactNode;
}

/** Selects a thread to move into the folder. The field is reset after each choice. */
function MovePicker({ loose, onPick }: { loose: Thread[]; onPick: (threadId: string) => void }) {
  const { t } = useI18n();
  const picker = useRef<HTMLSelectElement>(null);
  // The picker takes the focus when it appears. This hook hands it back to the button that opened
  // the picker, so keyboard users do not lose their place when the picker goes away.
  useReturnFocus(picker);
  // The empty value belongs to the prompt in the first option. Choosing it is ignored, so onPick
  // receives a real thread id. A thread without a displayable title is listed under a general
  // name.
  return (
    <SelectBox
      ref={picker}
      className="folders590__picker"
      data-folder590-move-select=""
      autoFocus
      aria-label={t('Какой диалог переместить')}
      value=""
      onChange={(event) => event.target.value && onPick(event.target.value)}
    >
      <option value="">{t('Выберите диалог…')}</option>
      {loose.map(({ threadId, title }) => (
        <option key={threadId} value={threadId}>
          {displayThreadTitle(title) || t('Диалог')}
        </option>
      ))}
    </SelectBox>
  );
}

export function ThreadFolder(props: ThreadFolderProps) {
  const { t } = useI18n();
  const { folder, threads, unfiledThreads, isOpen, isRenaming, actions, onRename } = props;
  const { id, name, emoji } = folder;
  // Independent of whether the folder is open, so a thread can be moved into a closed folder.
  const [isPicking, setIsPicking] = useState(false);
  // Receives the focus when a row is removed, since the toggle stays mounted whether or not
  // threads are left.
  const toggle = useRef<HTMLButtonElement>(null);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  // An open folder shows either the hint for an empty folder or the list, and a closed one shows
  // neither. The rename form and the picker appear in both states.
  return (
    <li data-folder590={id} data-folder590-open={isOpen}>
      <div className="folders590__head">
        <button
          ref={toggle}
          type="button"
          className="folders590__toggle"
          data-folder590-toggle=""
          aria-expanded={isOpen}
          onClick={props.onToggle}
        >
          <Chevron size={14} aria-hidden="true" />
          <span className="folders590__name">{emoji ? `${emoji} ${name}` : name}</span>
          <span className="folders590__count">{threads.length}</span>
        </button>
        <IconButton
          label={t('Переименовать папку {value0}', { value0: name })}
          onClick={() => onRename(!isRenaming)}
        >
          <Pencil size={15} aria-hidden="true" />
        </IconButton>
        <IconButton
          data-folder590-move-here=""
          label={t('Переместить диалог в папку {value0}', { value0: name })}
          aria-expanded={isPicking}
          onClick={() => setIsPicking(!isPicking)}
        >
          <FolderInput size={15} aria-hidden="true" />
        </IconButton>
      </div>
      {isRenaming && (
        <NameForm
          id="tolva-folder-rename"
          className="folders590__form"
          label={t('Новое название папки')}
          submit={t('Сохранить')}
          name={name}
          isSaving={actions.isSaving}
          accepts={isFolderName}
          onSubmit={(next) => actions.rename(id, next)}
          onClose={() => onRename(false)}
        />
      )}
      {isPicking && (
        <MovePicker
          loose={unfiledThreads}
          onPick={(threadId) => {
            // Closes the picker without waiting for the move. The move is not awaited, so its
            // result has to be reported by the folder actions.
            setIsPicking(false);
            actions.move(threadId, id);
          }}
        />
      )}
      {isOpen && threads.length === 0 && (
        <p className="folders590__empty">
          {t('Пусто — нажмите значок папки со стрелкой, чтобы переместить сюда диалог.')}
        </p>
      )}
      {isOpen && threads.length > 0 && (
        <ul className="folders590__threads">
          {threads.map((thread) => (
            <li key={thread.threadId} className="thread-item">
              {props.renderThread(thread)}
              <button
                type="button"
                className="folders590__out"
                data-folder590-out=""
                aria-label={t('Убрать из папки')}
                title={t('Убрать из папки')}
                onClick={() => {
                  // The row of the thread disappears, so the focus moves to the folder first.
                  toggle.current?.focus({ preventScroll: true });
                  // A null folder takes the thread out of its folder. The same action with a
                  // folder id puts a thread in.
                  actions.move(thread.threadId, null);
                }}
              >
                {'↩'}
              </button>
            </li>
          ))}
        </ul>
      )}
    </li>
  );
}
