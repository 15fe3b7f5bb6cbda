/** Schedules animation frames. Tests replace it to control the time. */
export interface FrameSource {
  /** Calls the function once before the next paint, with the time in milliseconds. */
  request(callback: (time: number) => void): number;
  cancel(id: number): void;
}

export const pageFrames: FrameSource = {
  request: (callback) => requestAnimationFrame(callback),
  cancel: (id) => cancelAnimationFrame(id),
};
