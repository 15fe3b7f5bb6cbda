/*
 * Shows the folders of one bot as a section with a header, a form for new folders, the folder
 * rows, a status message and, if wanted, the threads without a folder. On each render the threads
 * from the props are merged with the older ones from useOlderThreads and then split by
 * groupByFolder. Its map fills the folder rows, while its loose list goes both to the rows and to
 * the block at the bottom. Changes run through one useFolderActions object, whose saving state and
 * message cover the whole section.
 */
import { Folder as FolderIcon, Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import {
  type BotFolder,
  botFolders,
  isFolderName,
  loadCollapsedFolders,
  saveCollapsedFolders,
} from '../../../engine/endpoints/folders';
import type { Bot, Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { mergeThreads } from '../../../shell/engineState/threads/createThreadPages';
import { IconButton } from '../../../shell/kit/IconButton';
import { NameForm } from '../../../shell/kit/NameForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { LoadMoreThreads } from '../navigator/LoadMoreThreads';
import { useOlderThreads } from '../navigator/useOlderThreads';
import { listMovableThreads } from '../phone/listPhoneThreads';
import { ThreadFolder } from './ThreadFolder';
import { ThreadItem } from './ThreadItem';
import { useFolderActions } from './useFolderActions';
import './ThreadFolders.css';

/**
 * Groups threads by folder. Threads whose folder no longer exists count as threads without a
 * folder.
 */
function groupByFolder(
  threads: Thread[],
  folders: BotFolder[],
): { inside: Map<string, Thread[]>; loose: Thread[] } {
  // Every folder gets an empty list up front, so a folder without threads is still in the map and
  // a failed lookup means that the folder is unknown.
  const inside = new Map(folders.map(({ id }) => [id, [] as Thread[]]));
  // The callback sorts in one pass: it pushes a thread into its folder's list, or keeps it in the
  // loose result. With folders a and b, threads with the projectId a, c and a give a two entries,
  // b none and loose the one from c. Each thread ends up in exactly one place, in the order of the
  // input.
  const loose = threads.filter((thread) => {
    const folder = inside.get(thread.projectId ?? '');
    folder?.push(thread);
    return !folder;
  });
  return { inside, loose };
}

export interface ThreadFoldersProps {
  bot: Bot;
  /** The bot's threads, without those of automations. */
  tasks: Thread[];
  /**
   * Called here for the loose threads and handed on to each ThreadFolder, so the caller decides
   * how a row looks in both places.
   */
  renderThread: (thread: Thread) => ReactNode;
  /** Whether threads without a folder are listed below the folders. */
  showUnfiled?: boolean;
}

/**
 * Keeps the ids of the closed folders, not of the open ones. A folder that was just created is not
 * in the set and therefore starts open.
 */
function useCollapsedFolders() {
  const [collapsed, setCollapsed] = useState(loadCollapsedFolders);
  const toggle = (id: string) => {
    // React compares state by identity, so changing the current set in place would not cause a
    // render.
    const next = new Set(collapsed);
    // Set.delete returns true only if the id was present, so one call both tests and removes. From
    // {a}, toggling a gives an empty set and toggling b gives {a, b}.
    if (!next.delete(id)) next.add(id);
    setCollapsed(next);
    saveCollapsedFolders(next);
  };
  return { collapsed, toggle };
}

/**
 * Because ThreadFolders uses the bot's id as the key, the state here belongs to one bot. Another
 * bot also starts without the last status message, and the closed folders are loaded again.
 */
function BotFolders({ bot, tasks, renderThread, showUnfiled = true }: ThreadFoldersProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { collapsed, toggle } = useCollapsedFolders();
  /** The folder whose name is being edited. The id is null for a new folder. */
  const [editedName, setEditedName] = useState<{ id: string | null } | null>(null);
  // The create form and all folder rows share this object. A rename in one row therefore also sets
  // isSaving for the create form, and each new request clears the previous message.
  const actions = useFolderActions(engine, bot.id);
  const { isSaving, told } = actions;
  const folders = botFolders(bot);
  const older = useOlderThreads(bot, showUnfiled);
  // The spread makes a copy of the bot with the older threads as its tasks, so listMovableThreads
  // works on those and the bot itself stays unchanged.
  const more = listMovableThreads({ ...bot, tasks: older.threads });
  // Merging has to come before grouping, otherwise older threads would never reach their folders.
  const { inside, loose } = groupByFolder(mergeThreads(tasks, more), folders);
  // Without an open form the expression is undefined, which is not null. So null means no form, {
  // id: null } the create form and { id: 'x' } the rename form of folder x, and at most one of
  // them is open.
  const isCreating = editedName?.id === null;
  return (
    <section className="folders590" data-folders590="" aria-label={t('Папки')}>
      <header>
        <FolderIcon size={15} aria-hidden="true" />
        <h3>{t('Папки')}</h3>
        <span className="folders590__count">{folders.length}</span>
        <IconButton
          data-folders590-new=""
          label={t('Новая папка')}
          aria-expanded={isCreating}
          onClick={() => setEditedName(isCreating ? null : { id: null })}
        >
          <Plus size={16} aria-hidden="true" />
        </IconButton>
      </header>
      {isCreating && (
        <NameForm
          id="tolva-folder-title"
          className="folders590__form"
          label={t('Название папки')}
          submit={t('Создать')}
          isSaving={isSaving}
          accepts={isFolderName}
          onSubmit={actions.create}
          onClose={() => setEditedName(null)}
          dataAttributes={{
            field: { 'data-folders590-name': '' },
            button: { 'data-folders590-create': '' },
          }}
        />
      )}
      {folders.length > 0 && (
        <ul>
          {folders.map((folder) => (
            <ThreadFolder
              key={folder.id}
              folder={folder}
              threads={inside.get(folder.id) ?? []}
              unfiledThreads={loose}
              isOpen={!collapsed.has(folder.id)}
              isRenaming={editedName?.id === folder.id}
              actions={actions}
              onToggle={() => toggle(folder.id)}
              onRename={(isOpen) => setEditedName(isOpen ? { id: folder.id } : null)}
              renderThread={renderThread}
            />
          ))}
        </ul>
      )}
      {told && (
        <p
          className={`mem590-status mem590-status--${told.tone}`}
          role={told.tone === 'danger' ? 'alert' : 'status'}
          data-folders590-msg=""
        >
          {told.text}
        </p>
      )}
      {showUnfiled && loose.length > 0 && (
        <div className="folders590__loose">
          <h3>{t('Диалоги')}</h3>
          {loose.map((thread) => (
            <ThreadItem key={thread.threadId} botId={bot.id} thread={thread}>
              {renderThread(thread)}
            </ThreadItem>
          ))}
          <LoadMoreThreads older={older} />
        </div>
      )}
    </section>
  );
}

/** The folders of a bot. The user can create and rename folders and move threads. */
export const ThreadFolders = (props: ThreadFoldersProps) => (
  // The key resets the open forms when another bot is selected.
  <BotFolders key={props.bot.id} {...props} />
);
