import { asList, asRecord, isFilledText } from './coerce';
import type { ModelVariant } from './providerTypes';

const most = 8;
const validId = /^[a-z0-9_-]{1,24}$/;
const isText = (value: unknown): value is string => typeof value === 'string';

/** How hard a model may think. "default" is the absence of a choice, not one of them. */
export function normalizeEffortIds(value: unknown): string[] {
  const ids = new Set<string>();
  for (const item of asList(value)) {
    if (ids.size >= most) break;
    const raw = asRecord(item);
    const text = [item, raw.id, raw.value, raw.effort].find(isText);
    const id = text?.trim().toLowerCase() ?? '';
    if (validId.test(id) && id !== 'default') ids.add(id);
  }
  return [...ids];
}

/** Here "default" is a choice: the provider's own. */
export function normalizeVariants(value: unknown): ModelVariant[] {
  const variants = new Map<string, ModelVariant>();
  for (const item of asList(value)) {
    if (variants.size >= most) break;
    const raw = asRecord(item);
    const id = [item, raw.id].find(isText)?.trim() ?? '';
    if (!validId.test(id) || variants.has(id)) continue;
    variants.set(id, { id, label: isFilledText(raw.label) ? raw.label.trim() : id });
  }
  return [...variants.values()];
}
