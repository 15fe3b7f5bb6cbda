import type { Message } from '../../engine/records/types';
import type { EngineState } from '../../shell/engineState/types';
import { isFoldedStep } from '../message/chooseRenderer';

const isAnswer = (message: Message) =>
  message.role === 'bot' && message.text.trim() !== '' && !isFoldedStep(message);

/** Gives each answer once, when it is finished. What stood in the thread when it was opened is no
 * news. */
export function followAnswers(
  engine: EngineState,
  onAnswer: (answer: Message) => void,
): () => void {
  let threadId: string | undefined;
  let messages: Message[] = [];

  const follow = () => {
    const state = engine.get();
    if (state.selectedMessages === messages) return;
    const isOtherThread = state.selection?.threadId !== threadId;
    const newest = messages.at(-1);
    const known = new Set(messages.map((message) => message.id));
    messages = state.selectedMessages;
    threadId = state.selection?.threadId;
    if (isOtherThread || !newest) return;
    // Older pages load too: they are no news.
    const answer = messages.findLast(isAnswer);
    if (answer && !known.has(answer.id) && answer.at >= newest.at) onAnswer(answer);
  };
  follow();
  return engine.subscribe(follow);
}
