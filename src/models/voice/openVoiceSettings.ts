import { tabStorage } from '../../engine/deviceStorage';
import { emitPageEvent } from '../../engine/pageEvents';

const PREFILL_KEY = 'tolva.voice.prefill';

/** Opens the voice settings with this provider selected. */
export function openVoiceSettings(provider = 'openai'): void {
  if (provider) tabStorage.write(PREFILL_KEY, provider);
  emitPageEvent('tolva:open-settings', { tab: 'voice' });
  // Loads the page in parallel with the settings dialog, which shows a failure.
  import('../providers/AiModelsSettings').catch(() => {});
  // An open page receives this event. A page that is still opening reads the stored provider.
  if (provider) setTimeout(() => emitPageEvent('tolva:voice-prefill', { provider }), 0);
}

/** Returns the requested provider and resets the request. */
export function takeVoicePrefill(): string | null {
  const requested = tabStorage.read(PREFILL_KEY);
  if (requested) tabStorage.remove(PREFILL_KEY);
  return requested || null;
}
