/*
 * The register of voice services by the id that the provider setting holds. It finds a service for
 * that id and tells a page whether the chosen one can be used, without handing out any key.
 */
import { textIn } from '../../../base/http/input';
import { cartesia } from './cartesia';
import { elevenlabs } from './elevenlabs';
import { fish } from './fish';
import { gemini } from './gemini';
import { chatterbox, openai } from './openai';
import type { VoiceService } from './service';
import { canComputerSpeak, system } from './system';

const services: Record<string, VoiceService> = {
  system,
  chatterbox,
  openai,
  elevenlabs,
  gemini,
  fish,
  cartesia,
};

/**
 * Object.hasOwn keeps an id such as "constructor" from finding something inherited.
 */
export const findVoiceService = (id: string): VoiceService | undefined =>
  Object.hasOwn(services, id) ? services[id] : undefined;

/** What a page may know of the voice that is set, and of those that could be. */
export function describeVoices(
  settings: Record<string, unknown>,
  hasKey: (name: string) => boolean,
) {
  const id = textIn(settings, 'provider');
  const service = findVoiceService(id);
  const configured = service?.key ? hasKey(service.key) : false;
  // These two need no key, so their readiness is judged otherwise. They are functions so that the
  // search for a program runs only when "system" is chosen; the other services fall back on
  // configured.
  const isReady: Record<string, () => boolean> = {
    system: canComputerSpeak,
    chatterbox: () => URL.canParse(textIn(settings, 'baseUrl')),
  };
  return {
    ready: isReady[id]?.() ?? configured,
    configured,
    providers: Object.keys(services),
  };
}
