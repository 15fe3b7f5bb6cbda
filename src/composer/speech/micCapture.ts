import { deviceStorage } from '../../engine/deviceStorage';
import { SAMPLE_RATE } from './wav';

type RequestStream = (constraints: MediaStreamConstraints) => Promise<MediaStream>;

/**
 * Returns true if the browser lets the page use the microphone. Insecure pages and the built-in
 * browsers of some apps do not have this API.
 */
export const canCaptureMic = (): boolean => Boolean(navigator.mediaDevices?.getUserMedia);

export const requestStream: RequestStream = (constraints) =>
  navigator.mediaDevices.getUserMedia(constraints);

/** Selects the microphone from the settings. Browsers use another one if it is unplugged. */
export function getMicConstraints(): MediaTrackConstraints {
  const deviceId = deviceStorage.read('tolva.general.microphone');
  return deviceId ? { deviceId } : {};
}

const isOverconstrained = (error: unknown): boolean =>
  error instanceof Object &&
  ('constraint' in error ||
    ['OverconstrainedError', 'ConstraintNotSatisfiedError'].includes((error as Error).name));

/** Opens the microphone with noise suppression if the device supports it. */
export async function getMicStream(
  request: RequestStream = requestStream,
): Promise<{ stream: MediaStream; enhanced: boolean }> {
  const audio = {
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
    ...getMicConstraints(),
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

/**
 * Converts a block of samples to 16 kHz. Each block is converted separately, and samples at its
 * end that do not fill a whole output sample are dropped.
 */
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
  /** Also releases the microphone. */
  stop(): void;
}

function openContext(): AudioContext {
  try {
    return new AudioContext({ sampleRate: SAMPLE_RATE });
  } catch {
    // Some browsers support only the sample rate of the device.
    return new AudioContext();
  }
}

/** Records the microphone as small blocks of samples at 16 kHz. */
export async function captureMic16k(
  onBlock: (block: Float32Array) => void,
  getStream: () => Promise<MediaStream> = async () => (await getMicStream()).stream,
): Promise<MicCapture> {
  const stream = await getStream();
  if (typeof AudioContext === 'undefined') {
    stopStream(stream);
    throw new Error('no-audio-context');
  }
  let audioContext: AudioContext | undefined;
  try {
    audioContext = openContext();
    return captureBlocks(audioContext, stream, onBlock);
  } catch (error) {
    stopStream(stream);
    audioContext?.close().catch(() => {});
    throw error;
  }
}

function captureBlocks(
  context: AudioContext,
  stream: MediaStream,
  onBlock: (block: Float32Array) => void,
): MicCapture {
  if (context.state === 'suspended') context.resume().catch(() => {});
  const source = context.createMediaStreamSource(stream);
  const processor = context.createScriptProcessor(BLOCK_FRAMES, 1, 1);
  // Browsers call the processor only while it is connected to the speakers. The muted gain node
  // prevents an echo.
  const silence = context.createGain();
  silence.gain.value = 0;
  source.connect(processor).connect(silence).connect(context.destination);
  processor.onaudioprocess = ({ inputBuffer }) => {
    onBlock(resampleTo16k(inputBuffer.getChannelData(0).slice(), context.sampleRate));
  };
  let isStopped = false;
  return {
    stream,
    sampleRate: SAMPLE_RATE,
    stop() {
      if (isStopped) return;
      isStopped = true;
      processor.onaudioprocess = null;
      for (const node of [source, processor, silence]) node.disconnect();
      stopStream(stream);
      context.close().catch(() => {});
    },
  };
}
