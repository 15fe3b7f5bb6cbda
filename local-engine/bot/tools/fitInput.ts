import { asFields, type Fields } from '../../base/http/input';
import { normalizeSchema } from './normalizeSchema';

/** Models often fill in what they do not need. */
const isEmpty = (value: unknown): boolean => !value || (Array.isArray(value) && value.length === 0);

/**
 * Returns the arguments of a call as its tool describes them. Programs ignore arguments that they do not know,
 * and take every text for a yes. So the card of a call would say "Dry run: true" or "Recursive: false", and
 * something else would happen.
 */
export function fitInput(schema: Fields, input: Fields): Fields {
  const { properties, additionalProperties, patternProperties } = normalizeSchema(schema);
  const known = asFields(properties);
  const names = Object.keys(known);
  const isOpen = names.length === 0 || additionalProperties || patternProperties;
  const fitted = Object.entries(input).flatMap(([name, value]): [string, unknown][] => {
    if (!isOpen && !Object.hasOwn(known, name)) {
      if (isEmpty(value)) return [];
      throw new Error(`There is no argument “${name}”. There are: ${names.join(', ')}`);
    }
    const isSwitch = asFields(known[name]).type === 'boolean' && typeof value === 'string';
    if (!isSwitch) return [[name, value]];
    if (value === '') return [];
    if (!/^(true|false)$/i.test(value)) throw new Error(`“${name}” is either true or false.`);
    return [[name, value.toLowerCase() === 'true']];
  });
  return Object.fromEntries(fitted);
}
