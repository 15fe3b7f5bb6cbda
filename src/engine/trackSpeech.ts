const SPEECH_EVENT = /^(input|output)_audio_buffer\.(?:speech_)?(started|stopped|cleared)$/;

/**
 * Updates who is speaking in a call with a voice service. During a long speech the service sends no
 * other events, and it calls an answer done before its sound has been played.
 */
export function trackSpeech(speaking: Set<string>, eventType: string): void {
  const [, side, change] = SPEECH_EVENT.exec(eventType) ?? [];
  if (!side) return;
  if (change === 'started') speaking.add(side);
  else speaking.delete(side);
}
