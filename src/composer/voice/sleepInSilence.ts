import { isLoud } from '../speech/speechClip';

/** About as long as the stretch of sound that is looked at. */
const LOOK_EVERY = 40;

/** Sends no sound after a silence; the first loud word wakes the call. Gives the way to end it. */
export function sleepInSilence(
  stream: MediaStream,
  sender: RTCRtpSender,
  afterMs: number,
): () => void {
  const { track } = sender;
  const context = new AudioContext();
  const meter = context.createAnalyser();
  const source = context.createMediaStreamSource(stream);
  source.connect(meter);
  const sound = new Float32Array(meter.fftSize);
  let loudAt = Date.now();
  let isAsleep = false;
  const timer = setInterval(() => {
    meter.getFloatTimeDomainData(sound);
    if (isLoud(sound)) loudAt = Date.now();
    const isSilent = Date.now() - loudAt >= afterMs;
    if (isSilent === isAsleep) return;
    isAsleep = isSilent;
    sender.replaceTrack(isAsleep ? null : track).catch(() => {});
  }, LOOK_EVERY);
  return () => {
    clearInterval(timer);
    source.disconnect();
    context.close().catch(() => {});
  };
}
