/*
 * Shows a run of tool steps, taken from useMessageDetails, as a single activity line.
 */
import { Suspense } from 'react';
import type { Message } from '../../engine/records/types';
import { ToolActivityLine } from './lazyMessageParts';
import { MessageHeader } from './MessageHeader';
import { useMessageDetails } from './useMessageDetails';

/** Consecutive tool steps in one line, below the name of their bot. */
export function StepGroup({ message, isContinued }: { message: Message; isContinued: boolean }) {
  const { run } = useMessageDetails(message);
  // A message without a run renders nothing, not even the name. The name is also left out when the
  // row is continued.
  if (!run) return null;
  return (
    <div className="message-run">
      {!isContinued && <MessageHeader fromName={message.fromName} at={message.at} />}
      <Suspense fallback={<div className="message-run__wait" />}>
        <ToolActivityLine items={run} />
      </Suspense>
    </div>
  );
}
