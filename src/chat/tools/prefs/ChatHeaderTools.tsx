import type { Message } from '../../../engine/records/types';
import { BookmarksChip } from '../bookmarks/BookmarksChip';
import { ActiveMemoryPill } from '../memory/ActiveMemoryPill';
import { TocButton } from '../outline/TocButton';
import './headerTools.css';

interface ChatHeaderToolsProps {
  messages: Message[];
  botId: string;
}

export function ChatHeaderTools({ messages, botId }: ChatHeaderToolsProps) {
  return (
    <div className="w3b-header-seq69" data-w3b-header-seq69>
      <TocButton messages={messages} />
      <ActiveMemoryPill botId={botId} />
      <BookmarksChip />
    </div>
  );
}
