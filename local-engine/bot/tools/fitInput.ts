import { asFields, asRecords, type Fields, isRecord } from '../../base/http/input';
import { parseJson } from '../../base/parseJson';
import { normalizeSchema } from './normalizeSchema';

const kinds: Record<string, (value: unknown) => boolean> = {
  array: Array.isArray,
  boolean: (value) => typeof value === 'boolean',
  integer: (value) => typeof value === 'number',
  null: (value) => value === null,
  number: (value) => typeof value === 'number',
  object: isRecord,
  string: (value) => typeof value === 'string',
};

const isOfKind = (value: unknown, { type, nullable }: Fields): boolean =>
  (value === null && nullable === true) ||
  type === undefined ||
  [type].flat().some((one) => kinds[String(one)]?.(value) ?? true);

/** Models often write a number, a yes or a list as a text, and the other way round. */
function convert(value: unknown, schema: Fields, name: string): unknown {
  const asText = isRecord(value) || Array.isArray(value) ? JSON.stringify(value) : String(value);
  const read = parseJson(asText);
  // A longer number would lose its last digits.
  const isExact = typeof read !== 'number' || Math.abs(read) <= Number.MAX_SAFE_INTEGER;
  const others = value === null ? [] : [...(isExact ? [read] : []), asText];
  const found = [value, ...others].filter((one) => isOfKind(one, schema));
  if (found.length === 0)
    throw new Error(`“${name}” has another type here: ${[schema.type].flat().join(' or ')}`);
  return found[0];
}

function fitFields(schema: Fields, fields: Fields): Fields {
  const known = asFields(schema.properties);
  const { additionalProperties = false, patternProperties, required } = schema;
  const names = Object.keys(known);
  const isOpen = names.length === 0 || additionalProperties !== false || patternProperties;
  const fitted = Object.entries(fields).flatMap(([name, value]): [string, unknown][] => {
    const isNeeded = Array.isArray(required) && required.includes(name);
    const isEmpty = value === null || value === undefined || value === '';
    try {
      if (Object.hasOwn(known, name)) return [[name, fitValue(asFields(known[name]), value, name)]];
      if (isOpen) return [[name, value]];
      throw new Error(`There is no argument “${name}”. There are: ${names.join(', ')}`);
    } catch (error) {
      if (isEmpty && !isNeeded) return [];
      throw error;
    }
  });
  return Object.fromEntries(fitted);
}

function fitValue(schema: Fields, value: unknown, name: string): unknown {
  const [first, ...others] = asRecords(schema.anyOf).toSorted(
    (one, other) => Number(isOfKind(value, other)) - Number(isOfKind(value, one)),
  );
  if (first)
    try {
      return fitValue(first, value, name);
    } catch (error) {
      if (others.length === 0) throw error;
      return fitValue({ anyOf: others }, value, name);
    }
  const fitted = convert(value, schema, name);
  if (Array.isArray(fitted))
    return fitted.map((part) => fitValue(asFields(schema.items), part, name));
  return isRecord(fitted) ? fitFields(schema, fitted) : fitted;
}

/**
 * Returns the arguments of a call as its tool describes them. Throws if one does not fit: programs ignore what
 * they do not know, and take every text for a yes, so a card would say something else than what happens.
 */
export const fitInput = (schema: Fields, input: Fields): Fields =>
  fitFields(normalizeSchema(schema), input);
