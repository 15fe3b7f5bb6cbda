import type { Message } from '../../engine/records/types';
import type { EngineState } from '../../shell/engineState/types';
import { isGroupedStep } from '../message/chooseRenderer';

const isAnswer = (message: Message) =>
  message.role === 'bot' && message.text.trim() !== '' && !isGroupedStep(message);

/**
 * Calls `onAnswer` once for each answer when it is finished. Answers that were in the thread when
 * it was opened do not count.
 */
export function onFinishedAnswer(
  engine: EngineState,
  onAnswer: (answer: Message) => void,
): () => void {
  let threadId: string | undefined;
  let messages: Message[] = [];

  const handleChange = () => {
    const state = engine.get();
    if (state.selectedMessages === messages) return;
    const isOtherThread = state.selection?.threadId !== threadId;
    const newest = messages.at(-1);
    const known = new Set(messages.map((message) => message.id));
    messages = state.selectedMessages;
    threadId = state.selection?.threadId;
    if (isOtherThread || !newest) return;
    // Older messages that have just loaded do not count as new.
    const answer = messages.findLast(isAnswer);
    if (answer && !known.has(answer.id) && answer.at >= newest.at) onAnswer(answer);
  };
  handleChange();
  return engine.subscribe(handleChange);
}
