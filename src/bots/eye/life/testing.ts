import type { FrameSource } from './frames';

/** Frames that come when the test says so. */
export function createTestFrames() {
  let time = 0;
  let next: ((time: number) => void) | undefined;
  const source: FrameSource = {
    request(callback) {
      next = callback;
      return 1;
    },
    cancel() {
      next = undefined;
    },
  };
  return {
    source,
    isWaiting: () => next !== undefined,
    /** Runs frames, each some milliseconds after the one before. */
    run(count: number, milliseconds: number) {
      for (let frame = 0; frame < count; frame += 1) {
        time += milliseconds;
        const callback = next;
        next = undefined;
        callback?.(time);
      }
    },
  };
}
