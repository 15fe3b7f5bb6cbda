import { Suspense } from 'react';
import type { Bot, Thread } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import type { EngineState } from '../../engineState/types';
import { useStore } from '../../kit/useStore';
import { sideThreads } from './botFacts';
import { slots } from './slots';
import './ThreadFolderList.css';

interface FolderThreadProps {
  engine: EngineState;
  thread: Thread;
  title: string;
  onOpen: (thread: Thread) => void;
}

function FolderThread({ engine, thread, title, onOpen }: FolderThreadProps) {
  const isOpen = useStore(engine, (state) => state.selection?.threadId === thread.threadId);
  return (
    <button
      type="button"
      className={isOpen ? 'r18-folders__thread is-active' : 'r18-folders__thread'}
      aria-current={isOpen ? 'page' : undefined}
      onClick={() => onOpen(thread)}
    >
      {title}
    </button>
  );
}

interface ThreadFolderListProps {
  engine: EngineState;
  bot: Bot;
  titleOf: (title: string) => string;
  onOpen: (thread: Thread) => void;
  place: 'sidebar' | 'home';
}

/** The selected bot's conversations: in its folders, or in one list where there are no folders. */
export function ThreadFolderList({ engine, bot, titleOf, onOpen, place }: ThreadFolderListProps) {
  const { t } = useI18n();
  const threads = sideThreads(bot).filter((thread) => !thread.automation);
  const renderThread = (thread: Thread) => (
    <FolderThread
      key={thread.threadId}
      engine={engine}
      thread={thread}
      title={titleOf(thread.title)}
      onOpen={onOpen}
    />
  );
  if (!slots.ThreadFolders && threads.length === 0) return null;
  return (
    <div
      className="r18-folders"
      data-r18-sb-folders={place === 'sidebar' ? '' : undefined}
      data-r18-home-folders={place === 'home' ? '' : undefined}
    >
      {slots.ThreadFolders ? (
        <Suspense fallback={null}>
          <slots.ThreadFolders
            engine={engine}
            bot={bot}
            tasks={threads}
            renderThread={renderThread}
          />
        </Suspense>
      ) : (
        <>
          <h2 className="r18-folders__title">{t('Диалоги')}</h2>
          {threads.map(renderThread)}
        </>
      )}
    </div>
  );
}
