import { type SendResult, sendMessage } from '../../../engine/endpoints/sendMessage';
import type { EngineState, Selection } from '../../../shell/engineState/types';

/** Sends a phrase to the chat. It never replies to a specific message. */
export async function sendPhrase(
  engine: EngineState,
  { botId, threadId }: Selection,
  text: string,
  sendId: string,
): Promise<SendResult> {
  const result = await sendMessage(engine.api, botId, threadId, text, sendId);
  void engine.loadThread(botId, threadId);
  return result;
}
