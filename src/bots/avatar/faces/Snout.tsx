/*
 * Draws the nose and mouth of an animal face. The snout kind selects the shapes, the face id adds
 * details for single animals, and the `working` state opens the mouth of the `smile`, `muzzle` and
 * `nose` kinds.
 */
import type { FaceFeatures } from './faceFeatures';
import { beak, beakLine, darken, ink, pinkNose, tongue } from './palette';
import type { FaceProps } from './types';

/**
 * `as const` keeps `round` a literal type, which the `strokeLinecap` prop requires.
 */
const lineProps = { fill: 'none', stroke: ink, strokeLinecap: 'round' } as const;

function Mouth({ isOpen }: { isOpen: boolean }) {
  if (isOpen) return <ellipse cx="50" cy="72" rx="4" ry="3.6" fill={ink} />;
  // Two curves that meet in the middle at 50 70.
  return <path d="M43 70Q46.5 78 50 70Q53.5 78 57 70" strokeWidth="2.4" {...lineProps} />;
}

function PigSnout({ face, palette }: Pick<FaceProps, 'face' | 'palette'>) {
  // The koala has the `pig` kind too, but gets one tall ink nose without nostrils.
  if (face === 'koala') return <ellipse cx="50" cy="68" rx="7" ry="9" fill={ink} />;
  return (
    <>
      <ellipse
        cx="50"
        cy="68"
        rx="11"
        ry="7.5"
        fill={darken(palette.base, 0.12)}
        stroke={palette.line}
        strokeWidth="1.8"
      />
      <ellipse cx="46" cy="68" rx="2" ry="3" fill={ink} />
      <ellipse cx="54" cy="68" rx="2" ry="3" fill={ink} />
    </>
  );
}

/**
 * The other faces of the `nose` kind, fox and panda, get an ink nose.
 */
const pinkNosedFaces = ['bunny', 'mouse', 'cat'];

interface SnoutProps extends FaceProps {
  kind: FaceFeatures['snout'];
}

export function Snout({ kind, face, palette, state }: SnoutProps) {
  const isWorking = state === 'working';
  // The cases cover the whole union, so there is no default. A new kind needs a case here and in
  // makeSnout of the block faces.
  switch (kind) {
    case 'pig':
      return <PigSnout face={face} palette={palette} />;
    case 'beak':
      return (
        <path
          d="M43 63H57L50 73Z"
          fill={beak}
          stroke={beakLine}
          strokeWidth="1.6"
          strokeLinejoin="round"
        />
      );
    case 'smile':
      return isWorking ? (
        <ellipse cx="50" cy="70" rx="9" ry="5" fill={ink} />
      ) : (
        <path d="M32 64Q50 80 68 64" strokeWidth="3" {...lineProps} />
      );
    // From back to front: light patch, tongue, nose, mouth. The dog's tongue is left out while the
    // mouth is open.
    case 'muzzle':
      return (
        <>
          <ellipse cx="50" cy="69" rx="14" ry="10.5" fill={palette.light} />
          {face === 'dog' && !isWorking && (
            <path d="M46.5 73.5H53.5V77.5A3.5 3.5 0 0 1 46.5 77.5Z" fill={tongue} />
          )}
          <ellipse cx="50" cy="64" rx="5" ry="3.6" fill={ink} />
          <Mouth isOpen={isWorking} />
        </>
      );
    case 'nose':
      return (
        <>
          <path
            d="M46.5 62.5H53.5Q53 65.5 50 65.5Q47 65.5 46.5 62.5Z"
            fill={pinkNosedFaces.includes(face) ? pinkNose : ink}
            stroke={ink}
            strokeWidth="1.2"
            strokeLinejoin="round"
          />
          <Mouth isOpen={isWorking} />
        </>
      );
  }
}
