import { type SendResult, sendMessage } from '../../../engine/endpoints/sendMessage';
import type { EngineState, Selection } from '../../../shell/engineState/types';

/** Puts what was said into the chat, as a message that answers no other. */
export async function sendPhrase(
  engine: EngineState,
  { botId, threadId }: Selection,
  text: string,
  sendId: string,
): Promise<SendResult> {
  const answer = await sendMessage(engine.api, botId, threadId, text, sendId);
  void engine.loadThread(botId, threadId);
  return answer;
}
