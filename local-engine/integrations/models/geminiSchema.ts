import { asFields, type Fields, isRecord } from '../../base/http/input';

/** Gemini rejects the whole request if a schema has any other format. */
const supportedFormats = ['enum', 'date-time', 'int32', 'int64', 'float', 'double'];

/**
 * Converts a JSON schema for Gemini, which requires a type for every value and rejects empty enum
 * values.
 */
export function toGeminiSchema(schema: unknown): Fields {
  const { properties, items, anyOf, format, enum: values, ...rest } = asFields(schema);
  const names = Array.isArray(values) ? values.filter((value) => value !== '') : [];
  const isTyped = anyOf !== undefined || names.length > 0;
  const defaultType = properties ? 'object' : items ? 'array' : 'string';
  return {
    ...(!isTyped && { type: defaultType }),
    ...rest,
    ...(supportedFormats.includes(String(format)) && { format }),
    ...(names.length > 0 && { enum: names }),
    ...(isRecord(properties) && {
      properties: Object.fromEntries(
        Object.entries(properties).map(([name, part]) => [name, toGeminiSchema(part)]),
      ),
    }),
    ...(items !== undefined && { items: toGeminiSchema(items) }),
    ...(Array.isArray(anyOf) && { anyOf: anyOf.map(toGeminiSchema) }),
  };
}
