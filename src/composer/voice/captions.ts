import { asRecord, isNonBlankText } from '../../engine/records/coerce';

/** What the channel of a call tells. */
export interface LiveChannelEvent {
  type: string;
  delta?: unknown;
  error?: unknown;
  message?: unknown;
}

export interface LiveTranscript {
  /** The end of what the user says right now. */
  heard: string;
  /** The end of what the bot says. */
  caption: string;
  /** What the user is saying, from its beginning. */
  phrase: string;
  /** The last thing the user has said to its end. */
  lastPhrase: string;
}

export const EMPTY_TRANSCRIPT: LiveTranscript = {
  heard: '',
  caption: '',
  phrase: '',
  lastPhrase: '',
};

const HEARD_LENGTH = 160;
const CAPTION_LENGTH = 240;
const PHRASE_LENGTH = 640;

export const lastOfHeard = (text: string): string => text.slice(-HEARD_LENGTH);

export function reduceLiveCaptions(
  transcript: LiveTranscript,
  { type, delta }: LiveChannelEvent,
): LiveTranscript {
  const piece = typeof delta === 'string' ? delta : '';
  const { heard, caption, phrase, lastPhrase } = transcript;
  if (type === 'session.input_transcript.delta') {
    return {
      ...transcript,
      phrase: (phrase + piece).slice(-PHRASE_LENGTH),
      heard: lastOfHeard(heard + piece),
    };
  }
  // The bot answers, so the user has come to an end.
  if (type === 'session.output_transcript.delta') {
    const gap = phrase && caption && !caption.endsWith(' ') ? ' ' : '';
    return {
      heard: '',
      phrase: '',
      lastPhrase: phrase.trim() || lastPhrase,
      caption: (caption + gap + piece).slice(-CAPTION_LENGTH),
    };
  }
  return transcript;
}

/** Why a call is over, if an event ends it. */
export function parseLiveChannelEvent({
  type,
  error,
  message,
}: LiveChannelEvent): { closed: true; message: string | null } | null {
  if (type === 'session.closed') return { closed: true, message: null };
  if (type !== 'error') return null;
  const reason = [asRecord(error).message, error, message].find(isNonBlankText);
  return { closed: true, message: reason?.trim() ?? 'error' };
}
