/** Where the frames of an animation come from, and with them its clock. */
export interface FrameSource {
  /** Calls back once, before the next paint, with the time in milliseconds. */
  request(callback: (time: number) => void): number;
  cancel(id: number): void;
}

export const pageFrames: FrameSource = {
  request: (callback) => requestAnimationFrame(callback),
  cancel: (id) => cancelAnimationFrame(id),
};
