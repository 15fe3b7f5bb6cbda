import { Folder as FolderIcon, Plus } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import {
  botFolders,
  isFolderName,
  loadCollapsedFolders,
  saveCollapsedFolders,
} from '../../../engine/endpoints/folders';
import type { Bot, Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { NameForm } from '../../../shell/kit/NameForm';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { MoreThreads } from '../navigator/MoreThreads';
import { mergeThreads } from '../navigator/threadSections';
import { useOlderThreads } from '../navigator/useOlderThreads';
import { listMovableThreads } from '../phone/listPhoneThreads';
import { Folder } from './Folder';
import { placeInFolders } from './placeInFolders';
import { ThreadItem } from './ThreadItem';
import { useFolderActions } from './useFolderActions';
import './ThreadFolders.css';

export interface ThreadFoldersProps {
  bot: Bot;
  /** Without those of automations. */
  tasks: Thread[];
  renderThread: (thread: Thread) => ReactNode;
  /** Whether the threads in no folder stand below the folders. */
  listsLoose?: boolean;
}

function useCollapsedFolders() {
  const [collapsed, setCollapsed] = useState(loadCollapsedFolders);
  const toggle = (id: string) => {
    const next = new Set(collapsed);
    if (!next.delete(id)) next.add(id);
    setCollapsed(next);
    saveCollapsedFolders(next);
  };
  return { collapsed, toggle };
}

function BotFolders({ bot, tasks, renderThread, listsLoose = true }: ThreadFoldersProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { collapsed, toggle } = useCollapsedFolders();
  /** The folder that gets a name now: a new one, or an existing one by its id. */
  const [naming, setNaming] = useState<{ id: string | null } | null>(null);
  const actions = useFolderActions(engine, bot.id);
  const { isSaving, told } = actions;
  const folders = botFolders(bot);
  const older = useOlderThreads(bot, listsLoose);
  const more = listMovableThreads({ ...bot, tasks: older.threads });
  const { inside, loose } = placeInFolders(mergeThreads(tasks, more), folders);
  const isCreating = naming?.id === null;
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
          onClick={() => setNaming(isCreating ? null : { id: null })}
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
          onClose={() => setNaming(null)}
          dataAttributes={{
            field: { 'data-folders590-name': '' },
            button: { 'data-folders590-create': '' },
          }}
        />
      )}
      {folders.length > 0 && (
        <ul>
          {folders.map((folder) => (
            <Folder
              key={folder.id}
              folder={folder}
              threads={inside.get(folder.id) ?? []}
              loose={loose}
              isOpen={!collapsed.has(folder.id)}
              isRenaming={naming?.id === folder.id}
              actions={actions}
              onToggle={() => toggle(folder.id)}
              onRename={(isOpen) => setNaming(isOpen ? { id: folder.id } : null)}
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
      {listsLoose && loose.length > 0 && (
        <div className="folders590__loose">
          <h3>{t('Диалоги')}</h3>
          {loose.map((thread) => (
            <ThreadItem key={thread.threadId} botId={bot.id} thread={thread}>
              {renderThread(thread)}
            </ThreadItem>
          ))}
          <MoreThreads older={older} />
        </div>
      )}
    </section>
  );
}

/** A bot's folders, with the ways to make one and to move threads in and out. */
export const ThreadFolders = (props: ThreadFoldersProps) => (
  // What was begun for one bot is not finished for the next.
  <BotFolders key={props.bot.id} {...props} />
);
