/*
 * Connects a stopped answer to the stores and works out whether it can still be continued;
 * StoppedAnswer does the drawing.
 */
import type { StoppedPartial } from '../../shell/engineState/types';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../screen/ChatParts';
import { StoppedAnswer } from '../tools/messages/StoppedAnswer';
import { BotMark, useBotName } from './MessageHead';

interface StoppedRowProps {
  partial: StoppedPartial;
  isContinued: boolean;
}

/** An answer that was stopped, where it stood. It can go on until the user writes something else. */
export function StoppedRow({ partial, isContinued }: StoppedRowProps) {
  const { engine, view, feed } = useChat();
  const isBusy = useStore(engine, (state) => state.busy);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  // Looks for a user message after the one named by afterId. With messages q1, a1, q2 and afterId
  // a1, the user's q2 makes this true. If the id is not found, the index is -1 and the slice
  // covers the whole list.
  const hasGoneOn = useStore(engine, ({ selectedMessages }) => {
    const at = selectedMessages.findIndex(({ id }) => id === partial.afterId);
    return selectedMessages.slice(at + 1).some(({ role }) => role === 'user');
  });
  return (
    <StoppedAnswer
      partial={partial}
      isContinued={isContinued}
      mark={<BotMark />}
      author={useBotName()}
      canContinue={!isBusy && !isReadOnly && !hasGoneOn}
      onContinue={() => {
        feed.pin();
        engine.continueStoppedSeq65();
      }}
    />
  );
}
