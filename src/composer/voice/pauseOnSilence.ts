import { isLoud } from '../speech/speechClip';

/** About the duration of the audio that one check covers. */
const CHECK_INTERVAL_MS = 40;

/**
 * Stops sending audio after a silence, and continues when the user speaks. Returns a function
 * that ends this.
 */
export function pauseOnSilence(
  stream: MediaStream,
  sender: RTCRtpSender,
  afterMs: number,
): () => void {
  const { track } = sender;
  const context = new AudioContext();
  const meter = context.createAnalyser();
  const source = context.createMediaStreamSource(stream);
  source.connect(meter);
  const samples = new Float32Array(meter.fftSize);
  let lastLoudAt = Date.now();
  let isPaused = false;
  const timer = setInterval(() => {
    meter.getFloatTimeDomainData(samples);
    if (isLoud(samples)) lastLoudAt = Date.now();
    const isSilent = Date.now() - lastLoudAt >= afterMs;
    if (isSilent === isPaused) return;
    isPaused = isSilent;
    sender.replaceTrack(isPaused ? null : track).catch(() => {});
  }, CHECK_INTERVAL_MS);
  return () => {
    clearInterval(timer);
    source.disconnect();
    context.close().catch(() => {});
  };
}
