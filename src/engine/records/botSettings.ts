/*
 * Checks the settings that bots and threads share against fixed lists, and reads model selections.
 * A value outside its list counts as not set, so callers can leave the field out.
 */
import { asRecord, collect, nonEmptyText, oneOf, type RawRecord } from './coerce';
import { copyIds } from './copyFields';
import type { ApprovalMode, ComputerKind, ModelSelection, ThreadSurface } from './types';

const approvalModes: readonly ApprovalMode[] = ['ask', 'edits', 'auto', 'full', 'custom'];
const computerKinds: readonly ComputerKind[] = ['local', 'browser', 'vm', 'cloud', 'off'];
/**
 * Like `computerKinds`, but without "off", which a thread cannot have.
 */
const threadSurfaces: readonly ThreadSurface[] = ['local', 'browser', 'vm', 'cloud'];

export const asApprovalMode = (value: unknown) => oneOf(value, approvalModes);
export const asComputerKind = (value: unknown) => oneOf(value, computerKinds);
export const asThreadSurface = (value: unknown) => oneOf(value, threadSurfaces);

/**
 * A selection needs both the instance and the model. If one is missing the result is undefined,
 * which makes `addModels()` try the older fields and `normalizeFallback()` skip the entry.
 */
export function normalizeModelSelection(value: unknown): ModelSelection | undefined {
  const raw: RawRecord = asRecord(value);
  const instanceId = nonEmptyText(raw.instanceId);
  const model = nonEmptyText(raw.model);
  if (instanceId === null || model === null) return undefined;
  const selection: ModelSelection = { instanceId, model };
  copyIds(selection, raw, ['effort', 'variant']);
  return selection;
}

/** The models to try, in this order, if the first one fails. */
export const normalizeFallback = (value: unknown): ModelSelection[] =>
  collect(value, normalizeModelSelection, 5);
