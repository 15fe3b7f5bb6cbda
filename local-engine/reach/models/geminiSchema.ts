import { asFields, type Fields, isRecord } from '../../base/http/input';

/** The formats that it knows; any other makes it refuse the whole request. */
const formats = ['enum', 'date-time', 'int32', 'int64', 'float', 'double'];

/** Google wants a type for everything, and no value without a letter. */
export function schemaForGemini(schema: unknown): Fields {
  const { properties, items, anyOf, format, enum: values, ...rest } = asFields(schema);
  const names = Array.isArray(values) ? values.filter((value) => value !== '') : [];
  const isTyped = anyOf !== undefined || names.length > 0;
  const usual = properties ? 'object' : items ? 'array' : 'string';
  return {
    ...(!isTyped && { type: usual }),
    ...rest,
    ...(formats.includes(String(format)) && { format }),
    ...(names.length > 0 && { enum: names }),
    ...(isRecord(properties) && {
      properties: Object.fromEntries(
        Object.entries(properties).map(([name, part]) => [name, schemaForGemini(part)]),
      ),
    }),
    ...(items !== undefined && { items: schemaForGemini(items) }),
    ...(Array.isArray(anyOf) && { anyOf: anyOf.map(schemaForGemini) }),
  };
}
