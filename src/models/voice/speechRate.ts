import type { Bot } from '../../engine/records/types';
import type { SettingsStore } from '../../shell/stores/types';

/** How fast a bot speaks: as it is set for that bot, else as for all. */
export async function readSpeechRate(bot: Bot | null, settings: SettingsStore): Promise<number> {
  const own = bot?.voice656.voicePlaybackRate;
  if (own) return own;
  const config = settings.get().config ?? (await settings.loadConfig());
  return config?.tts.playbackRate || 1;
}
