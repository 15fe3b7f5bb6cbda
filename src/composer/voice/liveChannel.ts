import { asRecord } from '../../engine/records/coerce';
import type { LiveChannelEvent } from './captions';

export const LIVE_DATA_CHANNEL = 'oai-events';

/** Services that answer the page themselves have names of their own for the same events. */
const otherNames: Record<string, string | undefined> = {
  'conversation.item.input_audio_transcription.delta': 'session.input_transcript.delta',
  'response.output_audio_transcript.delta': 'session.output_transcript.delta',
  'response.audio_transcript.delta': 'session.output_transcript.delta',
};

/** An event as JSON; null for what cannot be read, and for what changes nothing. */
export function readChannelMessage(data: unknown): LiveChannelEvent | null {
  if (typeof data !== 'string') return null;
  let event: ReturnType<typeof asRecord>;
  try {
    event = asRecord(JSON.parse(data));
  } catch {
    return null;
  }
  const { type } = event;
  if (typeof type !== 'string') return null;
  // A service that refuses one request goes on with the call.
  if (asRecord(event.error).type === 'invalid_request_error') return null;
  return { ...event, type: otherNames[type] ?? type };
}

/** Hears what the other side tells, and also that it has gone. */
export function openLiveEventsChannel(
  peer: RTCPeerConnection,
  onEvent: (event: LiveChannelEvent) => void,
): RTCDataChannel {
  const channel = peer.createDataChannel(LIVE_DATA_CHANNEL);
  channel.onmessage = ({ data }) => {
    const event = readChannelMessage(data);
    if (event) onEvent(event);
  };
  channel.onclose = () => onEvent({ type: 'session.closed' });
  return channel;
}
