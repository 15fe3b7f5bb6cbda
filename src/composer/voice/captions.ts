import { asRecord, isNonBlankText } from '../../engine/records/coerce';

/** An event that the voice service sends through the call's WebRTC data channel. */
export interface LiveChannelEvent {
  type: string;
  delta?: unknown;
  error?: unknown;
  message?: unknown;
}

export interface LiveTranscript {
  /** The last words of the user's current phrase. */
  heard: string;
  /** The last words of the bot. */
  caption: string;
  /** The user's current phrase. */
  phrase: string;
  /** The user's last complete phrase. */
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

/** Keeps only the end of the text, because the call bar has no space for more. */
export const truncateCaption = (text: string): string => text.slice(-CAPTION_LENGTH);
export const truncateHeard = (text: string): string => text.slice(-HEARD_LENGTH);

export function reduceLiveCaptions(
  transcript: LiveTranscript,
  { type, delta }: LiveChannelEvent,
): LiveTranscript {
  const text = typeof delta === 'string' ? delta : '';
  const { heard, caption, phrase, lastPhrase } = transcript;
  if (type === 'session.input_transcript.delta') {
    return {
      ...transcript,
      phrase: (phrase + text).slice(-PHRASE_LENGTH),
      heard: truncateHeard(heard + text),
    };
  }
  // The user's phrase is complete when the bot answers.
  if (type === 'session.output_transcript.delta') {
    const gap = phrase && caption && !caption.endsWith(' ') ? ' ' : '';
    return {
      heard: '',
      phrase: '',
      lastPhrase: phrase.trim() || lastPhrase,
      caption: truncateCaption(caption + gap + text),
    };
  }
  return transcript;
}

/** Returns the reason if an event ends the call, and null for all other events. */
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
