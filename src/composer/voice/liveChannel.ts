import { asRecord } from '../../engine/records/coerce';
import type { LiveChannelEvent } from './captions';

export const LIVE_DATA_CHANNEL = 'oai-events';

/**
 * Some voice services, to which the page connects directly, use other names for the same events.
 */
const eventAliases: Record<string, string | undefined> = {
  'conversation.item.input_audio_transcription.delta': 'session.input_transcript.delta',
  'response.output_audio_transcript.delta': 'session.output_transcript.delta',
  'response.audio_transcript.delta': 'session.output_transcript.delta',
};

/** Parses a message of the data channel. Returns null if it is invalid or can be ignored. */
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
  // The call continues after this error, because the service has only rejected one request.
  if (asRecord(event.error).type === 'invalid_request_error') return null;
  return { ...event, type: eventAliases[type] ?? type };
}

/**
 * Creates the data channel and reports its events. A closed channel counts as the end of the
 * call.
 */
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
