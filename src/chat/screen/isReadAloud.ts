import type { EngineConfig } from '../../engine/records/providerTypes';
import type { Bot } from '../../engine/records/types';

/** Whether the page speaks the answers of a bot. A service of its own puts a voice note under each
 * answer instead; the voice of the device can only be heard here. */
export function isReadAloud(
  { voice656: voice }: Pick<Bot, 'voice656'>,
  config: Pick<EngineConfig, 'tts'> | null | undefined,
): boolean {
  if (voice.speakReplies) return true;
  if (config?.tts.provider !== 'system') return false;
  return voice.voiceNoteEveryReply ?? config.tts.everyReply;
}
