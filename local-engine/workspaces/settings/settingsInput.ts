/*
 * Reads settings from a request with one reader per field. `readSentFields` keeps absent fields
 * apart from sent ones, which lets a caller merge the result into stored settings.
 */
import type { Input } from '../../base/http/input';
import type { ModelSelection } from '../../wire';

export const APPROVAL_MODES = ['ask', 'edits', 'auto', 'full', 'custom'] as const;
export const SURFACES = ['local', 'browser', 'vm', 'cloud'] as const;
export const COMPUTERS = [...SURFACES, 'off'] as const;

export const readModelSelection = (input: Input): ModelSelection => ({
  instanceId: input.text('instanceId'),
  model: input.text('model'),
  effort: input.optionalText('effort'),
  variant: input.optionalText('variant'),
});

/** Reads only the fields that the request contains. Null removes a setting. */
export function readSentFields<Settings extends object>(
  input: Input,
  readers: { [Field in keyof Settings]?: (field: string) => Settings[Field] },
): Partial<Settings> {
  const sent: Partial<Settings> = {};
  for (const field of Object.keys(readers) as (keyof Settings & string)[]) {
    // An absent field gets no key at all. With a key set to undefined, the merge in `saveLimits`
    // would drop the stored value.
    if (input.has(field)) sent[field] = readers[field]?.(field);
  }
  return sent;
}
