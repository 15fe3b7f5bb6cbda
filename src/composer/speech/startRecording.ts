/*
 * Records the microphone into memory and sends the whole recording for transcription once the
 * recorder has stopped. The stop button, the microphone watcher, hiding and an abort all lead to
 * finish, which only stops the recorder. The onstop handler then does the rest: it frees the
 * microphone and, unless the attempt was aborted, hands over the joined slices.
 */
import type { DictationSession } from './DictationSession';
import { getMicConstraints, requestStream, stopStream } from './micCapture';
import type { SttServiceName } from './sttService';
import { transcribeRecording } from './transcribeRecording';
import { type EndReason, watchMic } from './watchRecording';

const RECORDER_MIME_PREFERENCE = [
  'audio/webm;codecs=opus',
  'audio/webm',
  'audio/mp4;codecs=mp4a.40.2',
  'audio/mp4',
  'audio/ogg;codecs=opus',
];
const SLICE_MS = 250;

function pickRecorderMime(): string | undefined {
  return RECORDER_MIME_PREFERENCE.find((type) => {
    try {
      return MediaRecorder.isTypeSupported(type);
    } catch {
      // A browser that throws on the question counts as not supporting the type, and the search
      // goes on.
      return false;
    }
  });
}

/**
 * Returns the MIME type for the upload. Some browsers report the codec instead of the container.
 */
function uploadMimeOf(recorded: string, picked = ''): string {
  // An empty string counts as missing here. For example, a recorded "audio/aac" becomes
  // "audio/mp4", while "audio/webm" stays as it is.
  const type = recorded || picked || 'audio/webm';
  return /^audio\/(x-)?aac/i.test(type) ? 'audio/mp4' : type;
}

/** Starts a dictation that is transcribed only at its end, as a whole. */
export async function startRecording(
  session: DictationSession,
  attempt: AbortSignal,
  serviceName: SttServiceName,
): Promise<void> {
  const { deviceId } = getMicConstraints();
  const stream = await requestStream({ audio: deviceId ? { deviceId } : true, video: false });
  // Until record has succeeded, a failure or an abort must stop the stream here, or the microphone
  // would stay on.
  try {
    attempt.throwIfAborted();
    record(session, attempt, stream, serviceName);
  } catch (error) {
    stopStream(stream);
    throw error;
  }
}

function record(
  session: DictationSession,
  attempt: AbortSignal,
  stream: MediaStream,
  serviceName: SttServiceName,
): void {
  const mimeType = pickRecorderMime();
  const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
  const slices: Blob[] = [];
  let reason: EndReason | undefined;
  recorder.ondataavailable = ({ data }) => {
    if (data.size > 0) slices.push(data);
  };
  // The recorder delivers its last data before this event, so the slices are complete here.
  recorder.onstop = () => {
    release();
    if (attempt.aborted) return;
    const type = uploadMimeOf(recorder.mimeType, mimeType);
    void transcribeRecording(session, attempt, new Blob(slices, { type }), reason);
  };
  recorder.start(SLICE_MS);

  const stopWatching = watchMic(stream, finish);
  function release() {
    stopWatching();
    stopStream(stream);
  }
  function finish(endReason?: EndReason) {
    // If the microphone was disconnected, the recorder may already have stopped.
    reason = endReason;
    if (recorder.state !== 'inactive') recorder.stop();
  }
  // An abort also goes through onstop, which releases the microphone but skips the transcription.
  attempt.addEventListener('abort', () => finish());
  session.startRecording({ finish, hide: finish }, { serviceName });
}
