import { tabStorage } from '../../engine/deviceStorage';
import { emitPageEvent } from '../../engine/pageEvents';

const PREFILL_KEY = 'tolva.voice.prefill';

/** Opens the voice settings, with a provider chosen already. */
export function openVoiceSettings(provider = 'openai'): void {
  if (provider) tabStorage.write(PREFILL_KEY, provider);
  emitPageEvent('tolva:open-settings', { tab: 'voice' });
  // It comes together with the window around it. A failure shows there.
  import('../providers/AiModelsSettings').catch(() => {});
  // An open page hears this; one that is only opening finds what is stored.
  if (provider) setTimeout(() => emitPageEvent('tolva:voice-prefill', { provider }), 0);
}

/** The provider that was asked for, once. */
export function takeVoicePrefill(): string | null {
  const provider = tabStorage.read(PREFILL_KEY);
  if (provider) tabStorage.remove(PREFILL_KEY);
  return provider || null;
}
