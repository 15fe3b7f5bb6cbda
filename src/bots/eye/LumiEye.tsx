import { type CSSProperties, memo, useId, useMemo, useRef } from 'react';
import { EyeLights } from './draw/EyeLights';
import { EyeScene } from './draw/EyeScene';
import { useEyeLife } from './life/useEyeLife';
import { eyeDetailForSize, generateEye } from './model/generateEye';
import { eyeTraits } from './model/looks';
import type { EyeSpec, EyeState } from './model/types';
import './LumiEye.css';
import './life/motion.css';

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

/** The eye is 100 of these units wide, and its drawing 200. */
const eyeWidths = (units: number) => `${(units / 2).toFixed(2)}cqw`;

const measures = (eye: EyeSpec) =>
  ({
    '--lumi-breath': `${eye.breath}s`,
    '--lumi-glow': eye.glow,
    '--lumi-orbit': eyeWidths(Math.min(2.1 * eye.voidR, 60)),
    '--lumi-far': eyeWidths(120),
  }) as CSSProperties;

/** A living eye: a tunnel of metal rings with one or two lights in the void at its end. */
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
  const eye = useMemo(
    () => generateEye(seed, { detail, family, variant }),
    [seed, detail, family, variant],
  );
  const drawing = useMemo(
    () => (
      <span className="lumi-fill lumi-breathe">
        <EyeScene eye={eye} id={id} />
        {eye.detail === 'full' && <canvas ref={surface} className="lumi-fill lumi-canvas" />}
        <EyeLights eye={eye} />
      </span>
    ),
    [eye, id],
  );
  useEyeLife({ root, surface, eye, state, interactive });

  const side = Math.min(640, Math.max(16, size));
  const style = measures(eye);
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
      data-traits={JSON.stringify(eyeTraits(eye))}
    >
      {drawing}
    </span>
  );
});
