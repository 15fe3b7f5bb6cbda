import { memo, Suspense } from 'react';
import type { Message } from '../../engine/records/types';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { DayLine } from './DayLine';
import type { FeedRow } from './feedRows';
import { MessageBlock } from './MessageBlock';
import {
  ActivityMessage,
  AgentMessage,
  HandoffReplyPill,
  ProviderQuotaBanner,
  ScreenCard,
  TurnChangesChip,
} from './messageParts';
import { StepRun } from './StepRun';

/** Work that one bot handed to another, or its result. */
function TeamMessage({ message, as }: { message: Message; as: FeedRow['as'] }) {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const botId = useStore(engine, (state) => state.selection?.botId) ?? '';
  const shown = { message, bots, threadId, onOpenThread: engine.selectThread };
  if (as === 'handoff') return <HandoffReplyPill {...shown} />;
  if (as === 'agent') return <AgentMessage {...shown} />;
  return (
    <div className="turn590-wrap">
      <AgentMessage {...shown} />
      <TurnChangesChip message={message} botId={botId} threadId={threadId} />
    </div>
  );
}

/** Keeps the room of a handoff until it can be drawn: its name, and the first line of a reply. */
function HandoffRoom({ message }: { message: Message | undefined }) {
  const hasReply = Boolean(message?.tool?.output?.trim());
  return <div className={hasReply ? 'handoff-wait handoff-wait--reply' : 'handoff-wait'} />;
}

function Renderer(row: Omit<FeedRow, 'key' | 'startsDay'>) {
  const { as, message, draftKey, partial, isContinued } = row;
  const { callbacks } = useWorkspace();
  // Draft, finished and stopped answer take the same way, so that the text on screen stays as it is.
  if (!message || as === 'message') {
    const shown = { message, draftKey, partial, isContinued };
    return <MessageBlock {...shown} />;
  }
  if (as === 'step') {
    return <ActivityMessage message={message} onConnectAI={callbacks.onConnectAI} />;
  }
  if (as === 'run') return <StepRun message={message} isContinued={isContinued} />;
  if (as === 'screen') return <ScreenCard message={message} />;
  if (as === 'quota') return <ProviderQuotaBanner text={message.text} place="inline" />;
  return <TeamMessage message={message} as={as} />;
}

/** One row of the feed. It draws again only when its own message or place changes. */
export const ChatMessageItem = memo(function ChatMessageItem({
  startsDay,
  ...row
}: Omit<FeedRow, 'key'>) {
  return (
    <>
      {startsDay !== undefined && <DayLine at={startsDay} />}
      <Suspense fallback={row.as === 'handoff' && <HandoffRoom message={row.message} />}>
        <Renderer {...row} />
      </Suspense>
    </>
  );
});
