import { type CSSProperties, memo, Suspense, useId, useMemo, useRef, useState } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { faceShape } from './draw/faceShape';
import { RestingFace } from './draw/RestingFace';
import { eyeDetailForSize, generateEye } from './model/generateEye';
import { eyeTraits } from './model/looks';
import type { EyeSpec, EyeState } from './model/types';
import './LumiEye.css';
import './life/motion.css';

// A resting eye is complete without them.
const EyeFace = lazyNamed(() => import('./draw/EyeFace'), 'EyeFace');
const EyeLife = lazyNamed(() => import('./life/EyeLife'), 'EyeLife');

export interface LumiEyeProps {
  /** A bot's id, else its name. */
  seed: string;
  state?: EyeState | undefined;
  size?: number | undefined;
  /** The pupils follow the pointer. */
  interactive?: boolean | undefined;
  family?: string | undefined;
  variant?: number | undefined;
  title?: string | undefined;
  className?: string | undefined;
  /** The layout around gives the size. */
  fluid?: boolean | undefined;
  testId?: string | undefined;
}

/** Everything about an eye that stays the same while it lives. */
function designEye(eye: EyeSpec) {
  const shape = faceShape(eye);
  const { hi, mid, lo, glow, light, guest } = eye.palette;
  const style = {
    '--lumi-hi': hi,
    '--lumi-mid': mid,
    '--lumi-lo': lo,
    '--lumi-shine': glow,
    '--lumi-light': light,
    '--lumi-visitor': guest,
    '--lumi-breath': `${eye.breath}s`,
    '--lumi-glow': eye.glow,
    '--lumi-x': `${shape.gaze.center.x / 2}%`,
    '--lumi-y': `${shape.gaze.center.y / 2}%`,
  } as CSSProperties;
  return { eye, shape, style, traits: JSON.stringify(eyeTraits(eye)) };
}

/**
 * The living eye of a bot. It stands complete in the first paint; a small one rests until its bot
 * does something, so that long lists cost nothing.
 */
export const LumiEye = memo(function LumiEye({
  seed,
  state = 'idle',
  size = 64,
  interactive = false,
  family,
  variant,
  title,
  className = '',
  fluid = false,
  testId,
}: LumiEyeProps) {
  const root = useRef<HTMLSpanElement>(null);
  const surface = useRef<HTMLCanvasElement>(null);
  const id = `lumi${useId().replace(/\W/g, '')}`;
  const detail = eyeDetailForSize(size);
  const { eye, shape, style, traits } = useMemo(
    () => designEye(generateEye(seed, { detail, family, variant })),
    [seed, detail, family, variant],
  );
  // A small eye that has moved stays able to: its rings keep their place instead of jumping back.
  const [hasMoved, setHasMoved] = useState(false);
  if (!hasMoved && state !== 'idle') setHasMoved(true);
  const canMove = hasMoved || detail !== 'small';

  const resting = useMemo(() => <RestingFace eye={eye} shape={shape} />, [eye, shape]);
  const moving = useMemo(
    () => canMove && <EyeFace eye={eye} shape={shape} id={id} surface={surface} />,
    [canMove, eye, shape, id],
  );
  const gaze = interactive ? shape.gaze : null;
  const side = Math.min(640, Math.max(16, size));
  return (
    <span
      ref={root}
      className={`lumi ${className}`.trim()}
      style={fluid ? style : { ...style, width: side, height: side }}
      {...(title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true })}
      data-lumi=""
      data-testid={testId}
      data-state={state}
      data-seed={seed}
      data-sig={eye.sig}
      data-detail={detail}
      data-family={eye.palette.id}
      data-pupils={eye.pupils}
      data-traits={traits}
    >
      {!canMove && resting}
      <Suspense fallback={canMove ? resting : null}>
        {moving}
        <EyeLife {...{ root, surface, eye, state, gaze, canMove }} />
      </Suspense>
    </span>
  );
});
