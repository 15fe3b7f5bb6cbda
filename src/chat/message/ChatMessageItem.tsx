import { memo, Suspense } from 'react';
import type { Message } from '../../engine/records/types';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { DayDivider } from './DayDivider';
import type { FeedRow } from './feedRows';
import {
  ActivityMessage,
  AgentMessage,
  HandoffReplyPill,
  ProviderQuotaBanner,
  ScreenCard,
  ToolActivityLine,
  TurnChangesChip,
} from './lazyMessageParts';
import { MessageBlock } from './MessageBlock';
import { MessageHeader } from './MessageHeader';
import { useMessageDetails } from './useMessageDetails';

/** Consecutive tool steps in one line, below the name of their bot. */
function StepGroup({ message, isContinued }: { message: Message; isContinued: boolean }) {
  const { run } = useMessageDetails(message);
  if (!run) return null;
  return (
    <div className="message-run">
      {!isContinued && <MessageHeader fromName={message.fromName} />}
      <Suspense fallback={<div className="message-run__wait" />}>
        <ToolActivityLine items={run} />
      </Suspense>
    </div>
  );
}

/** A handoff to another bot, or its result. */
function TeamMessage({ message, as }: { message: Message; as: FeedRow['as'] }) {
  const { engine } = useChat();
  const bots = useStore(engine, (state) => state.bots);
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const botId = useStore(engine, (state) => state.selection?.botId) ?? '';
  const props = { message, bots, threadId, onOpenThread: engine.selectThread };
  if (as === 'handoff') return <HandoffReplyPill {...props} />;
  if (as === 'agent') return <AgentMessage {...props} />;
  return (
    <div className="turn590-wrap">
      <AgentMessage {...props} />
      <TurnChangesChip message={message} botId={botId} threadId={threadId} />
    </div>
  );
}

/**
 * Reserves the height of a handoff while its component loads: the bot's name and the first line
 * of a reply.
 */
function HandoffPlaceholder({ message }: { message: Message | undefined }) {
  const hasReply = Boolean(message?.tool?.output?.trim());
  return <div className={hasReply ? 'handoff-wait handoff-wait--reply' : 'handoff-wait'} />;
}

function RowContent(row: Omit<FeedRow, 'key' | 'startsDay'>) {
  const { as, message, draftKey, partial, isContinued } = row;
  const { callbacks } = useWorkspace();
  // Draft, finished and stopped answers use the same component, so that React keeps the displayed
  // text when one replaces the other.
  if (!message || as === 'message') {
    const props = { message, draftKey, partial, isContinued };
    return <MessageBlock {...props} />;
  }
  if (as === 'step') {
    return <ActivityMessage message={message} onConnectAI={callbacks.onConnectAI} />;
  }
  if (as === 'run') return <StepGroup message={message} isContinued={isContinued} />;
  if (as === 'screen') return <ScreenCard message={message} />;
  if (as === 'quota') {
    return <ProviderQuotaBanner id={`message-${message.id}`} text={message.text} place="inline" />;
  }
  return <TeamMessage message={message} as={as} />;
}

/** One row of the feed. It renders again only when its own data changes. */
export const ChatMessageItem = memo(function ChatMessageItem({
  startsDay,
  ...row
}: Omit<FeedRow, 'key'>) {
  return (
    <>
      {startsDay !== undefined && <DayDivider at={startsDay} />}
      <Suspense fallback={row.as === 'handoff' && <HandoffPlaceholder message={row.message} />}>
        <RowContent {...row} />
      </Suspense>
    </>
  );
});
