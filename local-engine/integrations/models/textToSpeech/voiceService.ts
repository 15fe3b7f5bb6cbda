import { ApiError } from '../../../base/http/apiError';

export interface Voice {
  id: string;
  name: string;
}

export interface AudioFile {
  content: Uint8Array;
  mime: string;
}

export interface VoiceServiceAccess {
  url: string;
  key: string;
  settings: Record<string, unknown>;
  fetch: typeof fetch;
}

export interface SpeechRequest {
  text: string;
  /** Empty for the default voice of the service. */
  voice: string;
}

/** A text-to-speech service. */
export interface VoiceService {
  /** Absent if the user enters the address, or if the service needs none. */
  url?: string;
  /** Name of the API key in the configuration. Absent if the service needs none. */
  key?: string;
  listVoices: (access: VoiceServiceAccess) => Promise<Voice[]>;
  speak: (access: VoiceServiceAccess, speech: SpeechRequest) => Promise<AudioFile>;
}

export const toVoices = (...names: string[]): Voice[] => names.map((id) => ({ id, name: id }));

/** Reads the audio of a response. Throws if it contains something else. */
export async function readAudio(response: Response, mime = 'audio/mpeg'): Promise<AudioFile> {
  const content = new Uint8Array(await response.arrayBuffer());
  const type = response.headers.get('content-type')?.split(';')[0] ?? '';
  if (content.length === 0 || /^(text|application\/json)/.test(type)) {
    throw new ApiError(400, 'server_failed', 'The service did not send any sound.');
  }
  return { content, mime: type.startsWith('audio/') ? type : mime };
}
