import type { EngineConfig } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';

/**
 * Returns true if the page reads the bot's answers aloud. Only the device's own voice needs this,
 * because other speech services attach a voice note to each answer.
 */
export function isReadAloud(
  { voice656: voice }: Pick<Bot, 'voice656'>,
  config: Pick<EngineConfig, 'tts'> | null | undefined,
): boolean {
  if (voice.speakReplies) return true;
  if (config?.tts.provider !== 'system') return false;
  return voice.voiceNoteEveryReply ?? config.tts.everyReply;
}
