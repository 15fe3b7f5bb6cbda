import { tabStorage } from '../../engine/deviceStorage';
import { emitPageEvent } from '../../engine/pageEvents';

const PREFILL_KEY = 'tolva.voice.prefill';

/** Opens the voice settings with this provider selected. */
export function openVoiceSettings(provider = 'openai'): void {
  if (provider) tabStorage.write(PREFILL_KEY, provider);
  emitPageEvent('tolva:open-settings', { tab: 'voice' });
  // Starts loading the page's code early. An error is ignored here, because the settings dialog
  // loads the same code and shows the error.
  import('../providers/AiModelsSettings').catch(() => {});
  // If the voice settings are already open, they receive this event. Otherwise they read the
  // stored provider when they open.
  if (provider) setTimeout(() => emitPageEvent('tolva:voice-prefill', { provider }), 0);
}

/** Returns the requested provider and resets the request. */
export function takeVoicePrefill(): string | null {
  const requested = tabStorage.read(PREFILL_KEY);
  if (requested) tabStorage.remove(PREFILL_KEY);
  return requested || null;
}
