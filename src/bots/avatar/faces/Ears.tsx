/*
 * Draws the part of the ears that lies behind the head, so AnimalFace has to render it before the
 * head. The ear kind selects ready-made shapes from a table, and the component wraps them in
 * groups that carry the colours. The shapes set no fill of their own, which lets one table serve
 * plain colours, the toy gradient and the panda.
 */
import type { ReactNode } from 'react';
import type { EarKind, FaceFeatures } from './faceFeatures';
import { type FacePalette, ink } from './palette';

/**
 * `inner` is absent for kinds without a lining, such as `bumps`, `tufts` and `flop`.
 */
type EarParts = { outer: ReactNode; inner?: ReactNode };

/** The ears behind the head. The surrounding group sets the fill and stroke of the outer parts. */
const earShapes: Partial<Record<EarKind, EarParts>> = {
  tri: {
    outer: <path d="M20 46 L26 11 Q27 8 30 10 L50 29Z M80 46 L74 11 Q73 8 70 10 L50 29Z" />,
    inner: <path d="M26 38 L29.5 18 L41 29Z M74 38 L70.5 18 L59 29Z" />,
  },
  tall: {
    outer: <path d="M19 46 L22.5 4 Q24 0 27 3 L50 30Z M81 46 L77.5 4 Q76 0 73 3 L50 30Z" />,
    inner: <path d="M25 35 L26.5 12 L39 28Z M75 35 L73.5 12 L61 28Z" />,
  },
  round: {
    outer: (
      <>
        <circle cx="24" cy="28" r="12" />
        <circle cx="76" cy="28" r="12" />
      </>
    ),
    inner: (
      <>
        <circle cx="24" cy="28" r="6" />
        <circle cx="76" cy="28" r="6" />
      </>
    ),
  },
  long: {
    outer: (
      <>
        <ellipse cx="37" cy="17" rx="8" ry="21" transform="rotate(-10 37 17)" />
        <ellipse cx="63" cy="17" rx="8" ry="21" transform="rotate(10 63 17)" />
      </>
    ),
    inner: (
      <>
        <ellipse cx="37" cy="19" rx="3.6" ry="14" transform="rotate(-10 37 19)" />
        <ellipse cx="63" cy="19" rx="3.6" ry="14" transform="rotate(10 63 19)" />
      </>
    ),
  },
  bumps: {
    outer: (
      <>
        <circle cx="33" cy="32" r="14" />
        <circle cx="67" cy="32" r="14" />
      </>
    ),
  },
  tufts: { outer: <path d="M19 40 L20 12 L39 29Z M81 40 L80 12 L61 29Z" /> },
  flop: {
    outer: (
      <path d="M40 27 C29 17 16 21 14.5 35 C14 43 16 49 19 52 C27 50 34 42 40 27Z M60 27 C71 17 84 21 85.5 35 C86 43 84 49 81 52 C73 50 66 42 60 27Z" />
    ),
  },
  big: {
    outer: (
      <>
        <circle cx="19" cy="34" r="17" />
        <circle cx="81" cy="34" r="17" />
      </>
    ),
    inner: (
      <>
        <circle cx="19" cy="35" r="9.5" />
        <circle cx="81" cy="35" r="9.5" />
      </>
    ),
  },
};

interface EarsProps {
  features: FaceFeatures;
  palette: FacePalette;
  /**
   * A plain colour, or a `url(#...)` reference to the toy gradient.
   */
  fill: string;
}

export function Ears({ features: { ears, mask }, palette, fill }: EarsProps) {
  const shape = earShapes[ears];
  // `side` and `none` have no entry in the table. AnimalFace draws the side ears itself.
  if (!shape) return null;
  // The panda shares the `round` shapes with the bear and the lion, but its ears are solid ink
  // without the inner part.
  const isPanda = mask === 'panda';
  // The inner part must follow the outer one, which would otherwise cover it. It takes the ear
  // colour of the palette, except for `tall` ears, where it is ink at 0.85 opacity.
  return (
    <>
      <g fill={isPanda ? ink : fill} stroke={palette.line} strokeWidth="2.2" strokeLinejoin="round">
        {shape.outer}
      </g>
      {shape.inner && !isPanda && (
        <g fill={ears === 'tall' ? ink : palette.innerEar} opacity={ears === 'tall' ? 0.85 : 1}>
          {shape.inner}
        </g>
      )}
    </>
  );
}
