import { asFields, asRecords, type Fields, isRecord } from '../../base/http/input';

const knownTypes = ['string', 'number', 'integer', 'boolean', 'object', 'array', 'null'];
/**
 * The limit protects against references that expand endlessly. No model could use a larger schema
 * anyway.
 */
const MAX_PARTS = 2000;
/** How much references may add to a schema, in characters of JSON. */
const MAX_REFERENCED_LENGTH = 1_000_000;

const getStrings = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((name) => typeof name === 'string') : [];

/** Resolves a `$ref` within the document. */
function resolveReference(root: Fields, reference: string): Fields {
  const path = reference.replace(/^#\/?/, '').split('/').filter(Boolean);
  const names = path.map((name) => name.replace(/~1/g, '/').replace(/~0/g, '~'));
  return asFields(names.reduce<unknown>((node, name) => asFields(node)[name], root));
}

/** Returns the names that all lists contain. */
function findCommonNames([first = [], ...others]: string[][]): string[] {
  const sets = others.map((list) => new Set(list));
  return first.filter((name) => sets.every((set) => set.has(name)));
}

/** `Object.assign()` for any number of objects. It overflows the stack with many arguments. */
const assignAll = (objects: unknown[]): Fields =>
  objects.reduce<Fields>((all, one) => Object.assign(all, one), {});

/**
 * Merges the fields of all schemas into one. For a choice (`anyOf`), a field is only required if
 * every alternative requires it.
 */
function mergeSchemas(one: Fields, others: Fields[], isChoice: boolean): Fields {
  const lists = others.map(({ required }) => getStrings(required));
  const needed = isChoice ? findCommonNames(lists) : lists.flat();
  const { required, ...rest } = one;
  const names = new Set([...getStrings(required), ...needed]);
  return {
    ...(isChoice ? {} : assignAll(others)),
    ...rest,
    properties: assignAll([...others, one].map(({ properties }) => properties)),
    ...(names.size > 0 && { required: [...names] }),
  };
}

/**
 * Providers only accept an `enum` with values of one type. Mixed values are listed in the
 * description instead.
 */
function normalizeEnum({ enum: values, ...schema }: Fields): Fields {
  if (!Array.isArray(values)) return schema;
  const nonNull = values.filter((value) => value !== null);
  const kind = typeof nonNull[0];
  const hasOneType =
    nonNull.length > 0 && kind !== 'object' && nonNull.every((one) => typeof one === kind);
  const allowed = [schema.type ?? kind].flat();
  const fits = allowed.includes(kind) || (kind === 'number' && allowed.includes('integer'));
  if (hasOneType && fits) return { ...schema, enum: nonNull };
  const list = nonNull.map((value) => JSON.stringify(value)).join(', ');
  return { ...schema, description: `${schema.description ?? ''} One of: ${list}`.trim() };
}

class SchemaNormalizer {
  private parts = 0;
  private referencedLength = 0;

  constructor(private readonly root: Fields) {}

  /** `within` holds the references that are being resolved, to stop at recursive ones. */
  normalize(value: unknown, within: string[] = []): Fields {
    this.parts += 1;
    const { $ref, $defs, definitions, $schema, $id, ...own } = asFields(value);
    if (this.parts > MAX_PARTS) return {};
    if (typeof $ref === 'string') {
      if (within.includes($ref)) return own;
      const referenced = resolveReference(this.root, $ref);
      this.referencedLength += JSON.stringify(referenced).length;
      if (this.referencedLength > MAX_REFERENCED_LENGTH) return own;
      return this.normalize({ ...referenced, ...own }, [...within, $ref]);
    }
    return this.normalizeParts(own, (part) => this.normalize(part, within));
  }

  private normalizeParts(own: Fields, inside: (part: unknown) => Fields): Fields {
    const { allOf, oneOf, anyOf = oneOf, properties, items, required, type, ...schema } = own;
    const validTypes = [type].flat().filter((one) => knownTypes.includes(String(one)));
    if (validTypes.length > 0) schema.type = Array.isArray(type) ? validTypes : type;
    // In an older draft of JSON Schema these are booleans, which providers reject.
    for (const name of ['exclusiveMinimum', 'exclusiveMaximum']) {
      if (typeof schema[name] === 'boolean') delete schema[name];
    }
    if (isRecord(properties)) {
      const fields = Object.entries(properties).map(([name, part]) => [name, inside(part)]);
      schema.properties = Object.fromEntries(fields);
      const needed = getStrings(required).filter((name) => Object.hasOwn(properties, name));
      if (needed.length > 0) schema.required = needed;
    }
    if (Array.isArray(items)) schema.items = { anyOf: items.map(inside) };
    else if (items || validTypes.includes('array')) schema.items = inside(items);
    const choice = asRecords(anyOf).map(inside);
    if (choice.length > 0) schema.anyOf = choice;
    const all = asRecords(allOf).map(inside);
    return normalizeEnum(all.length > 0 ? mergeSchemas(schema, all, false) : schema);
  }
}

/**
 * Converts the input schema of a tool into a form that even the strictest provider accepts: a
 * single object without references, whose arrays declare their items.
 */
export function normalizeSchema(given: Fields): Fields {
  const { anyOf, ...schema } = new SchemaNormalizer(given).normalize(given);
  return mergeSchemas({ ...schema, type: 'object' }, asRecords(anyOf), true);
}

const MAX_DESCRIPTION_LENGTH = 1024;

/** Cuts a description at a word, at the length that OpenAI accepts. */
export const truncateDescription = (text: string): string =>
  text.length <= MAX_DESCRIPTION_LENGTH
    ? text
    : `${text.slice(0, MAX_DESCRIPTION_LENGTH - 2).replace(/\s+\S*$/, '')} …`;
