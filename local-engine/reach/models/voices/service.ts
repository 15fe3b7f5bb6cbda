import { Refusal } from '../../../base/http/refusal';

export interface Voice {
  id: string;
  name: string;
}

export interface Sound {
  content: Uint8Array;
  mime: string;
}

/** How a service is reached, and what is set for it. */
export interface Access {
  url: string;
  key: string;
  settings: Record<string, unknown>;
  fetch: typeof fetch;
}

export interface Speech {
  text: string;
  /** Empty: the usual voice of the service. */
  voice: string;
}

/** Something that turns text into sound. */
export interface VoiceService {
  /** Its own address; absent where the user tells it, or where there is none. */
  url?: string;
  /** Where the configuration keeps its key; absent where none is needed. */
  key?: string;
  listVoices: (access: Access) => Promise<Voice[]>;
  speak: (access: Access, speech: Speech) => Promise<Sound>;
}

export const named = (...names: string[]): Voice[] => names.map((id) => ({ id, name: id }));

/** What a service has sent, unless it is no sound at all. */
export async function readSound(answer: Response, mime = 'audio/mpeg'): Promise<Sound> {
  const content = new Uint8Array(await answer.arrayBuffer());
  const type = answer.headers.get('content-type')?.split(';')[0] ?? '';
  if (content.length === 0 || /^(text|application\/json)/.test(type)) {
    throw new Refusal(400, 'server_failed', 'The service has sent no sound.');
  }
  return { content, mime: type.startsWith('audio/') ? type : mime };
}
