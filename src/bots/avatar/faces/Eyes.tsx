/*
 * Draws both eyes of an animal face, as open circles or, in the `done` state, as closed arcs. The
 * features give position and size, the state gives the expression, and the end of the CSS
 * animation starts it again, so the blink repeats without a timer.
 */
import type { AnimationEvent } from 'react';
import type { FaceFeatures } from './faceFeatures';
import { ink } from './palette';
import type { AvatarState } from './types';

function getEyePositions({ ears, mask }: FaceFeatures) {
  // These centres lie on the white circles that AnimalFace draws on the bumps.
  if (ears === 'bumps') return { y: 31, xs: [33, 67], r: 7.5 };
  return { y: 54, xs: [38, 62], r: mask === 'owl' ? 7 : 6.2 };
}

/** The restart itself causes a second event, while the animation is running. */
function blinkAgain({ currentTarget }: AnimationEvent<SVGGElement>) {
  for (const blink of currentTarget.getAnimations()) {
    // play() rewinds a finished animation to its start.
    if (blink.playState === 'finished') blink.play();
  }
}

export function Eyes({ features, state }: { features: FaceFeatures; state: AvatarState }) {
  const { y, xs, r } = getEyePositions(features);
  if (state === 'done') {
    // Each lid is an arc 12 units wide: x 38 and y 54 give `M32 55Q38 48 44 55`.
    const lids = xs.map((x) => `M${x - 6} ${y + 1}Q${x} ${y - 6} ${x + 6} ${y + 1}`).join('');
    return (
      <g className="r18-eyes" onAnimationEnd={blinkAgain}>
        <path d={lids} fill="none" stroke={ink} strokeWidth="3.4" strokeLinecap="round" />
      </g>
    );
  }
  // Working eyes look to the side: 38 and 62 become 40.2 and 64.2. The key stays the unshifted
  // centre, so React keeps the elements when only the shift changes.
  const shift = state === 'working' ? 2.2 : 0;
  return (
    <g className="r18-eyes" onAnimationEnd={blinkAgain}>
      {xs.map((center) => {
        const x = center + shift;
        return (
          <g key={center} fill="#fff">
            <circle cx={x} cy={y} r={r} fill={ink} />
            <circle cx={x + 0.35 * r} cy={y - 0.4 * r} r={0.36 * r} />
            <circle cx={x - 0.35 * r} cy={y + 0.4 * r} r={0.14 * r} opacity="0.8" />
          </g>
        );
      })}
    </g>
  );
}
