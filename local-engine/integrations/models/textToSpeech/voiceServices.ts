/*
 * Keeps the voice services by provider ID and tells the client whether the configured one can be
 * used. Only the existence of a key is asked for, so no key passes through here.
 */
import { getText } from '../../../base/http/input';
import { cartesia } from './cartesia';
import { elevenlabs } from './elevenlabs';
import { fish } from './fish';
import { gemini } from './gemini';
import { chatterbox, openai } from './openai';
import { canComputerSpeak, system } from './systemVoice';
import type { VoiceService } from './voiceService';

const voiceServices: Record<string, VoiceService> = {
  system,
  chatterbox,
  openai,
  elevenlabs,
  gemini,
  fish,
  cartesia,
};

export const findVoiceService = (id: string): VoiceService | undefined =>
  Object.hasOwn(voiceServices, id) ? voiceServices[id] : undefined;

/** Describes the configured voice service and the available ones for the client. */
export function describeVoices(
  settings: Record<string, unknown>,
  hasKey: (name: string) => boolean,
) {
  const id = getText(settings, 'provider');
  const service = findVoiceService(id);
  // A service without a `key` entry, such as `system`, is not `configured` but may still be
  // `ready`.
  const configured = service?.key ? hasKey(service.key) : false;
  const isReady: Record<string, () => boolean> = {
    system: canComputerSpeak,
    // Checks only the form of the address, without contacting the server.
    chatterbox: () => URL.canParse(getText(settings, 'baseUrl')),
  };
  return {
    ready: isReady[id]?.() ?? configured,
    configured,
    providers: Object.keys(voiceServices),
  };
}
