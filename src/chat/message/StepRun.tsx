import { Suspense } from 'react';
import type { Message } from '../../engine/records/types';
import { MessageHead } from './MessageHead';
import { ToolActivityLine } from './messageParts';
import { useRowFacts } from './useFacts';

/** The steps of a turn in one line, under the name of the bot that took them. */
export function StepRun({ message, isContinued }: { message: Message; isContinued: boolean }) {
  const { run } = useRowFacts(message);
  if (!run) return null;
  return (
    <div className="message-run">
      {!isContinued && <MessageHead fromName={message.fromName} at={message.at} />}
      <Suspense fallback={<div className="message-run__wait" />}>
        <ToolActivityLine items={run} />
      </Suspense>
    </div>
  );
}
