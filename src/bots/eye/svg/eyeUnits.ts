import type { Point } from '../model/geometry';

/** Converts a length in drawing units to a percentage of the eye. The drawing is 200 units wide. */
export const toPercent = (units: number) => `${(units / 2).toFixed(3)}%`;

export const getLightBox = ({ x, y }: Point, diameter: number) => ({
  left: toPercent(x - diameter / 2),
  top: toPercent(y - diameter / 2),
  width: toPercent(diameter),
  height: toPercent(diameter),
});
