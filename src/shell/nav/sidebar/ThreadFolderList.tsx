import type { Bot, Thread } from '../../../engine/records/types';
import { Row } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { sideThreads } from './botFacts';
import './ThreadFolderList.css';

interface FolderThreadProps {
  thread: Thread;
  title: string;
  onOpen: (thread: Thread) => void;
}

function FolderThread({ thread, title, onOpen }: FolderThreadProps) {
  const { engine } = useWorkspace();
  const isOpen = useStore(engine, (state) => state.selection?.threadId === thread.threadId);
  return (
    <Row
      className="r18-folders__thread"
      isLow
      isSelected={isOpen}
      press={{ title, onClick: () => onOpen(thread) }}
      title={title}
    />
  );
}

interface ThreadFolderListProps {
  bot: Bot;
  titleOf: (title: string) => string;
  onOpen: (thread: Thread) => void;
  place: 'sidebar' | 'home';
}

/** The selected bot's conversations, in their folders. */
export function ThreadFolderList({ bot, titleOf, onOpen, place }: ThreadFolderListProps) {
  const { engine } = useWorkspace();
  const threads = sideThreads(bot).filter((thread) => !thread.automation);
  // An older thread is known by its name alone, and may be there only to be read.
  const open = async (thread: Thread) => {
    const { threadId } = thread;
    const isKnown = bot.tasks.some((task) => task.threadId === threadId);
    if (!isKnown) {
      await engine.openSearchResult({ type: 'thread', botId: bot.id, threadId }).catch(() => {});
    }
    onOpen(thread);
  };
  const renderThread = (thread: Thread) => (
    <FolderThread
      key={thread.threadId}
      thread={thread}
      title={titleOf(thread.title)}
      onOpen={open}
    />
  );
  return (
    <div
      className="r18-folders"
      data-r18-sb-folders={place === 'sidebar' ? '' : undefined}
      data-r18-home-folders={place === 'home' ? '' : undefined}
    >
      <Screen name="ThreadFolders" as="background" props={{ bot, tasks: threads, renderThread }} />
    </div>
  );
}
