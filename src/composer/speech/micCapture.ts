import { deviceStorage } from '../../engine/deviceStorage';
import { SAMPLE_RATE } from './wav';

type RequestStream = (constraints: MediaStreamConstraints) => Promise<MediaStream>;

/** Missing on pages with an insecure address, and in some browsers inside of apps. */
export const canCaptureMic = (): boolean => Boolean(navigator.mediaDevices?.getUserMedia);

export const askForStream: RequestStream = (constraints) =>
  navigator.mediaDevices.getUserMedia(constraints);

/** The microphone that the user has chosen in the settings. One that is unplugged is passed over. */
export function chosenMic(): MediaTrackConstraints {
  const deviceId = deviceStorage.read('tolva.general.microphone');
  return deviceId ? { deviceId } : {};
}

const isOverconstrained = (error: unknown): boolean =>
  error instanceof Object &&
  ('constraint' in error ||
    ['OverconstrainedError', 'ConstraintNotSatisfiedError'].includes((error as Error).name));

/** The microphone with its noise taken away, as far as the device can do that. */
export async function getMicStream(
  request: RequestStream = askForStream,
): Promise<{ stream: MediaStream; enhanced: boolean }> {
  const audio = {
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
    ...chosenMic(),
  };
  try {
    return { stream: await request({ audio, video: false }), enhanced: true };
  } catch (error) {
    if (!isOverconstrained(error)) throw error;
    return { stream: await request({ audio: true, video: false }), enhanced: false };
  }
}

export function stopStream(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}

/** Each block is taken by itself: what fills no whole sample at its end is dropped. */
export function resampleTo16k(block: Float32Array, rate?: number): Float32Array {
  if (!rate || rate === SAMPLE_RATE) return block;
  const ratio = rate / SAMPLE_RATE;
  return Float32Array.from({ length: Math.floor(block.length / ratio) }, (_, k) => {
    const start = Math.floor(k * ratio);
    const end = Math.min(block.length, Math.floor((k + 1) * ratio));
    if (end <= start) return block[start] ?? 0;
    let sum = 0;
    for (let i = start; i < end; i += 1) sum += block[i] ?? 0;
    return sum / (end - start);
  });
}

const BLOCK_FRAMES = 1024;

export interface MicCapture {
  stream: MediaStream;
  sampleRate: number;
  /** Also frees the microphone. */
  stop(): void;
}

function openContext(): AudioContext {
  try {
    return new AudioContext({ sampleRate: SAMPLE_RATE });
  } catch {
    // Some browsers keep to the rate of the device.
    return new AudioContext();
  }
}

/** Hands on what the microphone hears as small blocks of samples at 16 kHz. */
export async function captureMic16k(
  onBlock: (block: Float32Array) => void,
  getStream: () => Promise<MediaStream> = async () => (await getMicStream()).stream,
): Promise<MicCapture> {
  const stream = await getStream();
  if (typeof AudioContext === 'undefined') {
    stopStream(stream);
    throw new Error('no-audio-context');
  }
  let context: AudioContext | undefined;
  try {
    context = openContext();
    return capture(context, stream, onBlock);
  } catch (error) {
    stopStream(stream);
    context?.close().catch(() => {});
    throw error;
  }
}

function capture(
  context: AudioContext,
  stream: MediaStream,
  onBlock: (block: Float32Array) => void,
): MicCapture {
  if (context.state === 'suspended') context.resume().catch(() => {});
  const source = context.createMediaStreamSource(stream);
  const blocks = context.createScriptProcessor(BLOCK_FRAMES, 1, 1);
  // Blocks come only while the way leads to the loudspeaker, which must not play them.
  const silence = context.createGain();
  silence.gain.value = 0;
  source.connect(blocks).connect(silence).connect(context.destination);
  blocks.onaudioprocess = ({ inputBuffer }) => {
    onBlock(resampleTo16k(inputBuffer.getChannelData(0).slice(), context.sampleRate));
  };
  let isStopped = false;
  return {
    stream,
    sampleRate: SAMPLE_RATE,
    stop() {
      if (isStopped) return;
      isStopped = true;
      blocks.onaudioprocess = null;
      for (const node of [source, blocks, silence]) node.disconnect();
      stopStream(stream);
      context.close().catch(() => {});
    },
  };
}
