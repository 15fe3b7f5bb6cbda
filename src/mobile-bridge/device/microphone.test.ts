// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createMicrophoneAdapter } from './microphone';

/**
 * Replaces the browser's MediaRecorder and supports only audio/mp4, the adapter's second choice.
 */
class TestRecorder extends EventTarget {
  static isTypeSupported = (type: string) => type === 'audio/mp4';
  state = 'inactive';
  ondataavailable: (event: { data: Blob }) => void = () => {};
  readonly mimeType: string;
  constructor(_: MediaStream, { mimeType = '' }: MediaRecorderOptions) {
    super();
    this.mimeType = mimeType;
  }
  start(): void {
    this.state = 'recording';
  }
  /**
   * The data comes before the stop event, which follows a microtask later, once this call has
   * returned.
   */
  stop(): void {
    this.state = 'inactive';
    this.ondataavailable({ data: new Blob(['sound']) });
    queueMicrotask(() => this.dispatchEvent(new Event('stop')));
  }
}

it('records one message at a time and releases the microphone', async () => {
  const stop = vi.fn();
  const getUserMedia = vi.fn(async () => ({ getTracks: () => [{ stop }] }));
  vi.stubGlobal('MediaRecorder', TestRecorder);
  // Both stubs must exist before the adapter is created, because it checks for recording support
  // at once.
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  const microphone = createMicrophoneAdapter();
  await expect(microphone.stopRecording()).rejects.toThrow('ERR_NOT_RECORDING');
  // Both calls overlap, so the second has to share the first one's capture.
  await Promise.all([microphone.startRecording(), microphone.startRecording()]);
  expect(getUserMedia).toHaveBeenCalledOnce();
  const sound = await microphone.stopRecording();
  expect(sound).toMatchObject({ mimeType: 'audio/mp4', sizeBytes: 5, base64Data: btoa('sound') });
  expect([microphone.getState(), stop.mock.calls.length]).toEqual(['idle', 1]);
  // Refuses just the next request, after which the state must be 'denied' and no longer 'idle'.
  getUserMedia.mockRejectedValueOnce(new Error('no'));
  await expect(microphone.startRecording()).rejects.toThrow('ERR_MICROPHONE_DENIED');
  expect(microphone.getState()).toBe('denied');
});
