import { emitPageEvent } from '../../../engine/pageEvents';
import { readSpeechRate } from '../../../models/voice/speechRate';
import type { Selection } from '../../../shell/engineState/types';
import type { WorkspaceParts } from '../../../shell/screens/useWorkspace';
import { callsOf } from '../callState';
import { dateMark, markReply, type ReplyMark } from './botReply';
import type { CallLine } from './createTurnsCall';
import { listen } from './listen';
import { sendPhrase } from './sendPhrase';
import { speakableText } from './speakableText';
import { speakText } from './speakText';
import { voiceCallId } from './voiceCallId';
import { waitForBotReply } from './waitForBotReply';

const newCallId = () => `turns${Date.now().toString(36)}${Math.random().toString(36).slice(2, 8)}`;

/** Connects a call with the thread in which it began. */
export function createCallLine(
  { engine, settingsStore }: Pick<WorkspaceParts, 'engine' | 'settingsStore'>,
  target: Selection,
): CallLine {
  const callId = newCallId();
  let mark: ReplyMark = { known: new Set(), sentAt: 0 };
  let markedTurn = 0;
  return {
    listen,
    async send(text, turn) {
      // A first try may have arrived, and its answer be there before the second one.
      if (turn !== markedTurn) mark = markReply(engine);
      markedTurn = turn;
      // With its number the same words are a new message in each turn.
      const sendId = voiceCallId(callId, `${turn}:${text}`);
      const { message } = await sendPhrase(engine, target, text, sendId);
      mark = dateMark(mark, message);
    },
    waitForReply: (signal) => waitForBotReply(engine, target, mark, signal),
    async speak(text, signal, onVoice) {
      const bot = engine.get().bots.find(({ id }) => id === target.botId) ?? null;
      const rate = await readSpeechRate(bot, settingsStore).catch(() => 1);
      const { config } = callsOf(engine).get();
      await speakText(speakableText(text), { api: engine.api, config, rate, signal, onVoice });
    },
    keep: (text) => emitPageEvent('tolva:composer-insert-seq70', { text }),
  };
}
