/*
 * Groups the outline button, the memory pill and the bookmarks chip of a chat. The messages go to
 * the button, and the bot's id goes to the pill with the read-only flag from the chat's view
 * store. The chip gets no props.
 */
import type { Message } from '../../../engine/records/types';
import { useStore } from '../../../shell/kit/useStore';
import { useChat } from '../../ChatParts';
import { BookmarksChip } from '../bookmarks/BookmarksChip';
import { ActiveMemoryPill } from '../memory/ActiveMemoryPill';
import { TocButton } from '../outline/TocButton';
import './headerTools.css';

interface ChatHeaderToolsProps {
  messages: Message[];
  botId: string;
}

export function ChatHeaderTools({ messages, botId }: ChatHeaderToolsProps) {
  const isReadOnly = useStore(useChat().view, (state) => state.isReadOnly);
  return (
    <div className="w3b-header-seq69" data-w3b-header-seq69>
      <TocButton messages={messages} />
      <ActiveMemoryPill botId={botId} isReadOnly={isReadOnly} />
      <BookmarksChip />
    </div>
  );
}
