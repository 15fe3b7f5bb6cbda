import { asList, asRecord, isNonBlankText } from './coerce';
import type { ModelVariant } from './providerTypes';

const MAX_OPTIONS = 8;
const validId = /^[a-z0-9_-]{1,24}$/;
const isText = (value: unknown): value is string => typeof value === 'string';

/**
 * Reads the reasoning effort levels of a model. "default" is left out, because it means that none
 * is selected.
 */
export function normalizeEffortIds(value: unknown): string[] {
  const ids = new Set<string>();
  for (const item of asList(value)) {
    if (ids.size >= MAX_OPTIONS) break;
    const raw = asRecord(item);
    const text = [item, raw.id, raw.value, raw.effort].find(isText);
    const id = text?.trim().toLowerCase() ?? '';
    if (validId.test(id) && id !== 'default') ids.add(id);
  }
  return [...ids];
}

/** Here "default" is a valid option: the default of the provider. */
export function normalizeVariants(value: unknown): ModelVariant[] {
  const variants = new Map<string, ModelVariant>();
  for (const item of asList(value)) {
    if (variants.size >= MAX_OPTIONS) break;
    const raw = asRecord(item);
    const id = [item, raw.id].find(isText)?.trim() ?? '';
    if (!validId.test(id) || variants.has(id)) continue;
    variants.set(id, { id, label: isNonBlankText(raw.label) ? raw.label.trim() : id });
  }
  return [...variants.values()];
}
