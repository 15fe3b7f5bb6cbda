import { isDeepStrictEqual } from 'node:util';
import type { Workspace } from '../../context';
import type { Ability } from '../../reach/models/modelServer';
import { readStored, store } from '../../reach/models/providers';
import type { ModelSelection } from '../../wire';

/** What the server of a model has told by its answers and refusals. */
export interface Measured {
  /** What it counts where we count one token. */
  scale: number;
  /** How much it takes, where it has refused more. */
  window?: number;
  thoughts?: TakesThoughts;
  /** What it does not take at all. */
  lacks?: Ability[];
  /** Until when its refusals count: it may be started anew, and take more. */
  until?: number;
  /** The tools that it has refused, each as it was described. Another description may please it. */
  tools?: Record<string, string>;
}

/** How a server takes back what its model has thought: not at all, where there is something, or with
 * every call. One that is content with none of them is told its calls in words. */
export type TakesThoughts = 'never' | 'some' | 'always' | 'words';

const REFUSAL_COUNTS = 24 * 3600_000;
/** Scales that are nearer to each other than this plan the same. */
const NEAR = 0.1;

const readMeasured = (w: Workspace, id: string): Record<string, Measured> =>
  readStored(w).get(id)?.measured ?? {};

export function measuredOf(w: Workspace, { instanceId, model }: ModelSelection): Measured {
  const known = readMeasured(w, instanceId)[model] ?? { scale: 1 };
  const { scale, tools, until = 0 } = known;
  return until > w.clock.now() ? known : { scale, ...(tools && { tools }) };
}

/** Keeps it with the server, so that the next conversation knows it, also after a restart. */
export function keepMeasured(
  w: Workspace,
  { instanceId, model }: ModelSelection,
  measured: Measured,
): void {
  const known = readMeasured(w, instanceId);
  const { scale, ...before } = known[model] ?? { scale: 1 };
  const { scale: now, ...rest } = measured;
  if (Math.abs(now / scale - 1) < NEAR && isDeepStrictEqual(rest, before)) return;
  w.db.attempt(() => store(w, instanceId, { measured: { ...known, [model]: { ...measured } } }));
}

export function noteRefusal(
  measured: Measured,
  refused: Pick<Measured, 'window' | 'thoughts' | 'lacks'>,
  now: number,
): void {
  Object.assign(measured, refused, { until: now + REFUSAL_COUNTS });
}

/** Learns from what a server has counted. Some count nonsense, or only what they had not seen. */
export function learnScale(measured: Measured, counted: number, reported: number): void {
  const scale = reported / counted;
  if (scale > 0.5 && scale < 4) measured.scale = scale;
}

/** Whether a refusal that speaks of thoughts misses one, or wants none. */
export const readWish = (reason: string): TakesThoughts =>
  /must be (passed|provided|included|sent)|\bmissing\b|\brequired?s?\b|\bexpected\b/i.test(reason)
    ? 'always'
    : 'never';

/** What a server says of a conversation that is too long: how much it takes, and how much it was sent.
 * Some count what else it consists of as well, always less than the whole. */
export function readLimits(reason: string): { most?: number; sent?: number } {
  const numbers = [...reason.matchAll(/(?<![\w-])\d[\d,_]*(?![\w-])/g)]
    .map(([text]) => Number(text.replace(/[,_]/g, '')))
    .filter((number) => number >= 1000 && number < 20_000_000);
  const [sent, most] = [...new Set(numbers)].sort((one, other) => other - one);
  return most ? { most, sent } : { most: sent };
}
