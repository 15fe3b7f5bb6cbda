import type { Message } from '../../../engine/records/types';
import type { EngineState } from '../../../shell/engineState/types';
import { BookmarksChip } from '../bookmarks/BookmarksChip';
import { ActiveMemoryPill } from '../memory/ActiveMemoryPill';
import { TocButton } from '../outline/TocButton';
import './headerTools.css';

interface ChatHeaderToolsProps {
  engine: EngineState;
  messages: Message[];
  botId: string;
}

export function ChatHeaderTools({ engine, messages, botId }: ChatHeaderToolsProps) {
  return (
    <div className="w3b-header-seq69" data-w3b-header-seq69>
      <TocButton messages={messages} />
      <ActiveMemoryPill engine={engine} botId={botId} />
      <BookmarksChip engine={engine} />
    </div>
  );
}
