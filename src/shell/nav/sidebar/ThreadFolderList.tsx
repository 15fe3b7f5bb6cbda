/*
 * Lists a bot's side threads through the ThreadFolders screen and opens the one that is clicked.
 * The screen arranges the threads, while this code supplies the row for each through renderThread.
 * A click passes through open, which first loads a thread missing from bot.tasks and then tells
 * the parent through onOpen.
 */
import type { Bot, Thread } from '../../../engine/records/types';
import { Row } from '../../kit/Row';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { getFolderThreads } from './botFacts';
import './ThreadFolderList.css';

interface FolderThreadProps {
  thread: Thread;
  title: string;
  onOpen: (thread: Thread) => void;
}

function FolderThread({ thread, title, onOpen }: FolderThreadProps) {
  const { engine } = useWorkspace();
  // Compares thread ids only, so just the rows whose result changes have a different isSelected.
  const isOpen = useStore(engine, (state) => state.selection?.threadId === thread.threadId);
  return (
    <Row
      className="r18-folders__thread"
      isCompact
      isSelected={isOpen}
      press={{ title, onClick: () => onOpen(thread) }}
      title={title}
    />
  );
}

interface ThreadFolderListProps {
  bot: Bot;
  formatTitle: (title: string) => string;
  onOpen: (thread: Thread) => void;
  /**
   * Decides which of the two data attributes is set; the other one is undefined and therefore
   * omitted.
   */
  place: 'sidebar' | 'home';
}

/** The threads of the selected bot, in their folders. */
export function ThreadFolderList({ bot, formatTitle, onOpen, place }: ThreadFolderListProps) {
  const { engine } = useWorkspace();
  const threads = getFolderThreads(bot);
  // The folders may contain an older thread that the bot list lacks. It has to be loaded first.
  const open = async (thread: Thread) => {
    const { threadId } = thread;
    // A thread in bot.tasks skips the request, so onOpen runs at once, without an await before it.
    const isKnown = bot.tasks.some((task) => task.threadId === threadId);
    if (!isKnown) {
      const request = { type: 'thread', botId: bot.id, threadId } as const;
      // A rejected request counts as false. The selection is then not compared, and onOpen runs
      // just as for a known thread. After a successful load of 'a', a selection of 'b' ends the
      // function without calling onOpen.
      const isFound = await engine.openSearchResult(request).catch(() => false);
      // The user has opened another thread meanwhile.
      if (isFound && engine.get().selection?.threadId !== threadId) return;
    }
    onOpen(thread);
  };
  const renderThread = (thread: Thread) => (
    <FolderThread
      key={thread.threadId}
      thread={thread}
      title={formatTitle(thread.title)}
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
