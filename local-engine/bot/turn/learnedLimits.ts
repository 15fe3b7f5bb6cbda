import { isDeepStrictEqual } from 'node:util';
import type { Workspace } from '../../context';
import type { ModelAbility } from '../../integrations/models/modelServer';
import { readStoredProviders, saveProvider } from '../../integrations/models/providers';
import type { ModelSelection } from '../../wire';

/** What the responses and errors of a server have shown about a model. */
export interface LearnedLimits {
  /** The number of tokens that the server counts for each token of our estimate. */
  scale: number;
  /** The context window, if the server has rejected a longer request. */
  window?: number;
  thoughts?: ReasoningMode;
  /** Features that the model does not support. */
  lacks?: ModelAbility[];
  /** When the limits expire. The server may be restarted with other settings. */
  until?: number;
  /**
   * Rejected tools with a hash of their definition. A tool is offered again once its definition
   * changes.
   */
  tools?: Record<string, string>;
  /** The number of pictures that the server accepts in a request. */
  pictures?: number;
  /** The size of all pictures and PDFs together that the server accepts in a request, in bytes. */
  fileBytes?: number;
  /** Ids of the files that the server does not accept in their original format. */
  files?: string[];
  /** Ids of files of which the server does not accept at least one. */
  suspects?: string[];
}

/**
 * How much of the model's earlier reasoning a server expects in the next request: none, whatever
 * is stored, or some with every tool call. With "words", tool calls are sent as plain text,
 * because the server rejects all other forms.
 */
export type ReasoningMode = 'never' | 'some' | 'always' | 'words';

const REFUSAL_LIFETIME = 24 * 3600_000;
/** Smaller changes of the scale are not stored. */
const MIN_CHANGE = 0.1;

const readStoredLimits = (w: Workspace, id: string): Record<string, LearnedLimits> =>
  readStoredProviders(w).get(id)?.measured ?? {};

export function readLearnedLimits(
  w: Workspace,
  { instanceId, model }: ModelSelection,
): LearnedLimits {
  const stored = readStoredLimits(w, instanceId)[model] ?? { scale: 1 };
  if ((stored.until ?? 0) > w.clock.now()) return stored;
  const { window, thoughts, lacks, pictures, fileBytes, files, suspects, until, ...lasting } =
    stored;
  return lasting;
}

/**
 * Stores the limits with the provider, so that they apply to later conversations and after a
 * restart.
 */
export function saveLearnedLimits(
  w: Workspace,
  { instanceId, model }: ModelSelection,
  measured: LearnedLimits,
): void {
  const stored = readStoredLimits(w, instanceId);
  const { scale, ...before } = stored[model] ?? { scale: 1 };
  const { scale: now, ...rest } = measured;
  if (Math.abs(now / scale - 1) < MIN_CHANGE && isDeepStrictEqual(rest, before)) return;
  w.db.attempt(() =>
    saveProvider(w, instanceId, { measured: { ...stored, [model]: { ...measured } } }),
  );
}

export function recordRefusal(
  limits: LearnedLimits,
  refused: Omit<LearnedLimits, 'scale' | 'tools' | 'until'>,
  now: number,
): void {
  Object.assign(limits, refused, { until: now + REFUSAL_LIFETIME });
}

/**
 * Updates the token scale from the count of a server. Implausible counts are ignored: some
 * servers only report the uncached tokens.
 */
export function learnTokenScale(limits: LearnedLimits, counted: number, reported: number): void {
  const scale = reported / counted;
  if (scale > 0.5 && scale < 4) limits.scale = scale;
}

/**
 * Returns whether an error message about reasoning says that it is missing or that it is not
 * allowed.
 */
export const parseReasoningMode = (reason: string): ReasoningMode =>
  /must be (passed|provided|included|sent)|\bmissing\b|\brequired?s?\b|\bexpected\b/i.test(reason)
    ? 'always'
    : 'never';

/**
 * Reads the token limit and the size of the request from an error message. Some servers also list
 * the parts of the request, which are always smaller than the whole.
 */
export function parseTokenLimits(reason: string): { most?: number; sent?: number } {
  const numbers = [...reason.matchAll(/(?<![\w-])\d[\d,_]*(?![\w-])/g)]
    .map(([text]) => Number(text.replace(/[,_]/g, '')))
    .filter((number) => number >= 1000 && number < 20_000_000);
  const [sent, most] = [...new Set(numbers)].sort((one, other) => other - one);
  return most ? { most, sent } : { most: sent };
}
