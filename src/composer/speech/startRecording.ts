import type { Desk } from './desk';
import { askForStream, chosenMic, stopStream } from './micCapture';
import { type EndReason, watchMic } from './micWatch';
import type { Listener } from './sttStatus';
import { transcribeRecording } from './transcribeRecording';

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
      return false;
    }
  });
}

/** What a recording is announced as: some browsers name the sound in it instead of the file. */
function uploadMimeOf(recorded: string, picked = ''): string {
  const type = recorded || picked || 'audio/webm';
  return /^audio\/(x-)?aac/i.test(type) ? 'audio/mp4' : type;
}

/** Records first and turns all of it into text afterwards. */
export async function startRecording(
  desk: Desk,
  attempt: AbortSignal,
  listener: Listener,
): Promise<void> {
  const { deviceId } = chosenMic();
  const stream = await askForStream({ audio: deviceId ? { deviceId } : true, video: false });
  try {
    attempt.throwIfAborted();
    record(desk, attempt, stream, listener);
  } catch (error) {
    stopStream(stream);
    throw error;
  }
}

function record(desk: Desk, attempt: AbortSignal, stream: MediaStream, listener: Listener): void {
  const mimeType = pickRecorderMime();
  const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {});
  const slices: Blob[] = [];
  let reason: EndReason | undefined;
  recorder.ondataavailable = ({ data }) => {
    if (data.size > 0) slices.push(data);
  };
  recorder.onstop = () => {
    release();
    if (attempt.aborted) return;
    const type = uploadMimeOf(recorder.mimeType, mimeType);
    void transcribeRecording(desk, attempt, new Blob(slices, { type }), reason);
  };
  recorder.start(SLICE_MS);

  const unwatch = watchMic(stream, finish);
  function release() {
    unwatch();
    stopStream(stream);
  }
  function finish(why?: EndReason) {
    // A lost microphone has stopped the recorder already, or is about to.
    reason = why;
    if (recorder.state !== 'inactive') recorder.stop();
  }
  attempt.addEventListener('abort', () => finish());
  desk.listen({ finish, hide: finish }, { listener });
}
