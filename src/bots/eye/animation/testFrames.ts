import type { FrameSource } from './frameSource';

/** Creates a frame source that the test advances. */
export function createTestFrames() {
  let time = 0;
  let pending: ((time: number) => void) | undefined;
  const source: FrameSource = {
    request(callback) {
      pending = callback;
      return 1;
    },
    cancel() {
      pending = undefined;
    },
  };
  return {
    source,
    isWaiting: () => pending !== undefined,
    /** Runs `count` frames with `milliseconds` between them. */
    run(count: number, milliseconds: number) {
      for (let frame = 0; frame < count; frame += 1) {
        time += milliseconds;
        const callback = pending;
        pending = undefined;
        callback?.(time);
      }
    },
  };
}
