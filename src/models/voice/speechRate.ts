import type { Bot } from '../../engine/records/types';
import type { SettingsStore } from '../../shell/stores/types';

/** Returns the speech rate of the bot, or else the general one. */
export async function getSpeechRate(bot: Bot | null, settings: SettingsStore): Promise<number> {
  const own = bot?.voice656.voicePlaybackRate;
  if (own) return own;
  const config = settings.get().config ?? (await settings.loadConfig());
  return config?.tts.playbackRate || 1;
}
