/*
 * Keeps a fixed set of stars in a spiral tunnel and paints them on a canvas. Position along the
 * tunnel is a depth, which `spiralPoint` turns into a centre and a scale. `advance` changes depth
 * and angle in the shared array and `draw` only reads them, so a frame has to advance before it
 * draws. One `draw` call paints just the stars on one side of `ringDepth`, which leaves room to
 * paint the rings between two calls.
 */
import { polarToPoint, spiralPoint } from '../model/geometry';
import { hashSeed, seededRandom } from '../model/random';
import type { EyeSpec } from '../model/types';
import type { Motion } from './motion';

interface Star {
  angle: number;
  /** The distance from the centre, as a fraction of the tunnel's radius. */
  share: number;
  depth: number;
  size: number;
  twinkle: number;
  phase: number;
  color: string;
}

/** Stars at a smaller depth are drawn in front of the rings. */
const ringDepth = 1.6;

export function createStarRenderer(eye: EyeSpec) {
  const { light, hi, glow } = eye.palette;
  // The seed gives an eye the same stars each time; `advance` goes on drawing from this same
  // sequence.
  const random = seededRandom(hashSeed(`${eye.seed}:stars`));
  const pickColor = () => {
    if (random() < 0.55) return light;
    return random() < 0.5 ? hi : glow;
  };
  const stars = Array.from({ length: Math.round(170 + 190 * eye.stars) }, (): Star => {
    const angle = random() * 2 * Math.PI;
    const share = 0.22 + random() * 0.78;
    const depth = -0.3 + random() * (eye.ringCount + 0.3);
    // The cube keeps most stars small: a draw of 0.5 gives 0.7, and the upper end is 2.1.
    const size = 0.5 + random() ** 3 * 1.6;
    const twinkle = 0.6 + random() * 2.2;
    const phase = random() * 2 * Math.PI;
    return { angle, share, depth, size, twinkle, phase, color: pickColor() };
  });

  const getPosition = ({ angle, share }: Star, depth: number) => {
    const frame = spiralPoint(eye, depth);
    const offset = polarToPoint(angle, share * eye.R0 * frame.s);
    return { x: frame.x + offset.x, y: frame.y + offset.y, s: frame.s };
  };

  return {
    count: stars.length,

    advance(count: number, { rate, flow, warp }: Motion, seconds: number) {
      const speed = Math.max(0, rate);
      for (const star of stars.slice(0, count)) {
        // Warp pulls near stars hardest: at warp 1 it is 3.08 per second at depth 0, but 1.064 at
        // depth 9.
        const warpSpeed = warp * (0.6 + 1.6 / (1 + star.depth)) * 1.4;
        star.depth += seconds * (0.2 * flow + 0.012 * speed - warpSpeed);
        star.angle += seconds * 0.12 * eye.direction * Math.min(1.5, speed);
        // A star that leaves one end comes back a little inside the other, at a random depth, so
        // that it does not leave again at once or arrive in step with others.
        if (star.depth < -0.35) star.depth = eye.ringCount - 0.3 - random() * 0.6;
        else if (star.depth > eye.ringCount - 0.2) star.depth = -0.2 + random() * 0.4;
      }
    },

    /** `scale` is in pixels per drawing unit. */
    draw(
      context: CanvasRenderingContext2D,
      count: number,
      { time, warp, dim }: Motion,
      scale: number,
      isFront: boolean,
    ) {
      context.lineCap = 'butt';
      for (const star of stars.slice(0, count)) {
        // The comparison with `ringDepth` binds before `!==`, so a star at exactly 1.6 counts as
        // front.
        if (star.depth <= ringDepth !== isFront) continue;
        const { x, y, s } = getPosition(star, star.depth);
        const brightness = 0.55 + 0.45 * Math.sin(time * star.twinkle + star.phase);
        const alpha = brightness * (0.3 + 0.7 * Math.sqrt(s)) * dim * (1 + 0.5 * warp);
        const size = (star.size * (0.45 + 1.3 * s) * scale) / 2.2;
        // A canvas ignores an alpha above 1 and would keep that of the star before.
        context.globalAlpha = Math.min(1, alpha);
        if (warp > 0.06) {
          const tail = getPosition(star, star.depth + 0.35 * warp);
          context.strokeStyle = star.color;
          context.lineWidth = size;
          context.beginPath();
          context.moveTo(tail.x * scale, tail.y * scale);
          context.lineTo(x * scale, y * scale);
          context.stroke();
        } else {
          context.fillStyle = star.color;
          context.fillRect(x * scale - size / 2, y * scale - size / 2, size, size);
        }
      }
      context.globalAlpha = 1;
    },
  };
}
