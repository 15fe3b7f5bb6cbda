/**
 * Records sound from the microphone and returns it as Base64 text. Starting opens a capture,
 * attaches a recorder that collects chunks and keeps both as the current recording. Stopping takes
 * that recording, waits for the last chunk and releases the microphone. The state shown to callers
 * changes along the way, and a refused or unsupported microphone is noted there before the error
 * is thrown.
 */
type MicrophoneState = 'unsupported' | 'idle' | 'denied' | 'recording';

interface RecordedAudio {
  mimeType: string;
  durationMs: number;
  sizeBytes: number;
  base64Data: string;
}

interface Recording {
  recorder: MediaRecorder;
  capture: MediaStream;
  startedAt: number;
  chunks: Blob[];
}

const AUDIO_TYPES = ['audio/webm;codecs=opus', 'audio/mp4'];

const canRecord = () =>
  typeof navigator.mediaDevices?.getUserMedia === 'function' && typeof MediaRecorder === 'function';

const stopTracks = (capture: MediaStream) => {
  for (const track of capture.getTracks()) track.stop();
};

async function toBase64(blob: Blob): Promise<string> {
  const bytes = new Uint8Array(await blob.arrayBuffer());
  let text = '';
  // Larger chunks would exceed the maximum number of arguments of a call.
  for (let offset = 0; offset < bytes.length; offset += 32_768) {
    text += String.fromCharCode(...bytes.subarray(offset, offset + 32_768));
  }
  return btoa(text);
}

function startRecorder(capture: MediaStream): Recording {
  // If neither type is supported, the recorder gets no type and the browser picks its own.
  const mimeType = AUDIO_TYPES.find((type) => MediaRecorder.isTypeSupported(type));
  const recorder = new MediaRecorder(capture, mimeType ? { mimeType } : {});
  const chunks: Blob[] = [];
  recorder.ondataavailable = ({ data }) => {
    if (data.size > 0) chunks.push(data);
  };
  recorder.start();
  return { recorder, capture, startedAt: Date.now(), chunks };
}

/** Records voice messages, one at a time. */
export function createMicrophoneAdapter() {
  let state: MicrophoneState = canRecord() ? 'idle' : 'unsupported';
  let recording: Recording | null = null;
  let starting: Promise<void> | null = null;

  // Sets the state before it throws, which requestPermission relies on to tell a refusal from
  // missing support.
  async function openCapture(): Promise<MediaStream> {
    if (!canRecord()) {
      state = 'unsupported';
      throw new Error('ERR_MICROPHONE_UNSUPPORTED');
    }
    try {
      return await navigator.mediaDevices.getUserMedia({ audio: true });
    } catch {
      state = 'denied';
      throw new Error('ERR_MICROPHONE_DENIED');
    }
  }

  async function start(): Promise<void> {
    const capture = await openCapture();
    try {
      recording = startRecorder(capture);
      state = 'recording';
    } catch (error) {
      // No recording holds the capture yet, so without this the microphone would stay on with
      // nothing to stop it.
      stopTracks(capture);
      state = 'idle';
      throw error;
    }
  }

  return {
    getState: () => state,

    async requestPermission(): Promise<'granted' | 'denied' | 'unsupported'> {
      // A running recording proves the permission, and going on would set its state to 'idle'.
      if (recording) return 'granted';
      try {
        // The capture is opened only to make the browser ask, so it is closed at once.
        stopTracks(await openCapture());
        state = 'idle';
        return 'granted';
      } catch {
        return state === 'denied' ? 'denied' : 'unsupported';
      }
    },

    async startRecording(): Promise<void> {
      if (recording) return;
      // Calls that overlap wait for the same start. The promise is cleared on failure too, so that
      // a later call can try again.
      starting ??= start().finally(() => {
        starting = null;
      });
      await starting;
    },

    async stopRecording(): Promise<RecordedAudio> {
      if (!recording) throw new Error('ERR_NOT_RECORDING');
      const { recorder, capture, startedAt, chunks } = recording;
      // Cleared before the first wait, so a second stop fails with ERR_NOT_RECORDING instead of
      // handling the same recording twice.
      recording = null;
      // The clock may be set back during a recording, which would otherwise give a negative
      // duration.
      const durationMs = Math.max(0, Date.now() - startedAt);
      try {
        // The recorder has already stopped if the microphone was disconnected.
        if (recorder.state !== 'inactive') {
          // Listening starts before the stop, so the event cannot be missed. The recorder delivers
          // its last data before that event, so the chunks are complete afterwards.
          const ended = new Promise((resolve) => recorder.addEventListener('stop', resolve));
          recorder.stop();
          await ended;
        }
        const blob = new Blob(chunks, { type: recorder.mimeType || 'audio/webm' });
        const base64Data = await toBase64(blob);
        return { mimeType: blob.type, durationMs, sizeBytes: blob.size, base64Data };
      } finally {
        // Another recording may have started meanwhile.
        if (!recording) state = 'idle';
        stopTracks(capture);
      }
    },
  };
}
