import { type CSSProperties, memo, useId, useMemo, useRef } from 'react';
import { useEyeAnimation } from './animation/useEyeAnimation';
import { eyeTraits } from './model/eyeLooks';
import { eyeDetailForSize, generateEye } from './model/generateEye';
import type { EyeSpec, EyeState } from './model/types';
import { EyeLights } from './svg/EyeLights';
import { EyeScene } from './svg/EyeScene';
import './LumiEye.css';
import './animation/motion.css';

export interface LumiEyeProps {
  /**
   * The bot's id, or its name if it has no id. The shape of the eye is generated from this text.
   */
  seed: string;
  state?: EyeState | undefined;
  size?: number | undefined;
  /** Makes the pupils follow the pointer. */
  interactive?: boolean | undefined;
  family?: string | undefined;
  variant?: number | undefined;
  title?: string | undefined;
  className?: string | undefined;
  /** The surrounding layout sets the size. */
  fluid?: boolean | undefined;
  testId?: string | undefined;
}

/** Converts drawing units to a share of the eye's width. The drawing is 200 units wide. */
const toContainerWidth = (units: number) => `${(units / 2).toFixed(2)}cqw`;

const getStyleVariables = (eye: EyeSpec) =>
  ({
    '--lumi-breath': `${eye.breath}s`,
    '--lumi-glow': eye.glow,
    '--lumi-orbit': toContainerWidth(Math.min(2.1 * eye.voidR, 60)),
    '--lumi-far': toContainerWidth(120),
  }) as CSSProperties;

/**
 * An animated eye that represents a bot: a tunnel of metal rings with one or two lights at its
 * end.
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
  const rootRef = useRef<HTMLSpanElement>(null);
  const canvasRef = useRef<HTMLCanvasElement>(null);
  const id = `lumi${useId().replace(/\W/g, '')}`;
  const detail = eyeDetailForSize(size);
  const eye = useMemo(
    () => generateEye(seed, { detail, family, variant }),
    [seed, detail, family, variant],
  );
  const drawing = useMemo(
    () => (
      <span className="lumi-fill lumi-breathe">
        <EyeScene eye={eye} id={id} />
        {eye.detail === 'full' && <canvas ref={canvasRef} className="lumi-fill lumi-canvas" />}
        <EyeLights eye={eye} />
      </span>
    ),
    [eye, id],
  );
  useEyeAnimation({ rootRef, canvasRef, eye, state, interactive });

  const clampedSize = Math.min(640, Math.max(16, size));
  const style = getStyleVariables(eye);
  return (
    <span
      ref={rootRef}
      className={`lumi ${className}`.trim()}
      style={fluid ? style : { ...style, width: clampedSize, height: clampedSize }}
      {...(title ? { role: 'img', 'aria-label': title } : { 'aria-hidden': true })}
      data-lumi=""
      data-testid={testId}
      data-state={state}
      data-seed={seed}
      data-sig={eye.sig}
      data-detail={detail}
      data-family={eye.palette.id}
      data-pupils={eye.pupils}
      data-traits={JSON.stringify(eyeTraits(eye))}
    >
      {drawing}
    </span>
  );
});
