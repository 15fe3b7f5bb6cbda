import type { Point } from '../model/geometry';

/** A length of the drawing as a share of the eye, which is 200 units wide. */
export const percent = (units: number) => `${(units / 2).toFixed(3)}%`;

/** A round light on the eye, placed by its centre. */
export const lightAt = ({ x, y }: Point, diameter: number) => ({
  left: percent(x - diameter / 2),
  top: percent(y - diameter / 2),
  width: percent(diameter),
  height: percent(diameter),
});
