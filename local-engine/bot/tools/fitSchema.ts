import { asFields, type Fields, isRecord, recordsIn } from '../../base/http/input';

const types = ['string', 'number', 'integer', 'boolean', 'object', 'array', 'null'];
/** Of more parts a model would not make anything, and a reference may hide any number. */
const MOST_PARTS = 2000;

const namesIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((name) => typeof name === 'string') : [];

/** What a reference inside the document names. */
function find(root: Fields, reference: string): Fields {
  const path = reference.replace(/^#\/?/, '').split('/').filter(Boolean);
  const names = path.map((name) => name.replace(/~1/g, '/').replace(/~0/g, '~'));
  return asFields(names.reduce<unknown>((place, name) => asFields(place)[name], root));
}

/** One schema with the fields of all. Of a choice only that is needed which each of them needs. */
function join(one: Fields, others: Fields[], isChoice: boolean): Fields {
  const lists = others.map(({ required }) => namesIn(required));
  const needed = isChoice
    ? (lists[0] ?? []).filter((name) => lists.every((list) => list.includes(name)))
    : lists.flat();
  const { required, ...rest } = one;
  const names = new Set([...namesIn(required), ...needed]);
  return {
    ...(isChoice ? {} : Object.assign({}, ...others)),
    ...rest,
    properties: Object.assign({}, ...[...others, one].map(({ properties }) => properties)),
    ...(names.size > 0 && { required: [...names] }),
  };
}

/** Values of one kind stay a list. In words others say the same. */
function fitValues({ enum: values, ...schema }: Fields): Fields {
  if (!Array.isArray(values)) return schema;
  const said = values.filter((value) => value !== null);
  const kind = typeof said[0];
  const isOfKind = said.length > 0 && kind !== 'object' && said.every((one) => typeof one === kind);
  const allowed = [schema.type ?? kind].flat();
  const fits = allowed.includes(kind) || (kind === 'number' && allowed.includes('integer'));
  if (isOfKind && fits) return { ...schema, enum: said };
  const words = said.map((value) => JSON.stringify(value)).join(', ');
  return { ...schema, description: `${schema.description ?? ''} One of: ${words}`.trim() };
}

class Fitter {
  private parts = 0;

  constructor(private readonly root: Fields) {}

  /** `within` are the references that led there: one of them would lead there again. */
  fit(value: unknown, within: string[] = []): Fields {
    this.parts += 1;
    const { $ref, $defs, definitions, $schema, $id, ...own } = asFields(value);
    if (this.parts > MOST_PARTS) return {};
    if (typeof $ref === 'string') {
      if (within.includes($ref)) return own;
      return this.fit({ ...find(this.root, $ref), ...own }, [...within, $ref]);
    }
    return this.fitParts(own, (part) => this.fit(part, within));
  }

  private fitParts(own: Fields, inside: (part: unknown) => Fields): Fields {
    const { allOf, oneOf, anyOf = oneOf, properties, items, required, type, ...schema } = own;
    const known = [type].flat().filter((one) => types.includes(String(one)));
    if (known.length > 0) schema.type = Array.isArray(type) ? known : type;
    // An older draft says with them how the limit beside them is meant.
    for (const name of ['exclusiveMinimum', 'exclusiveMaximum']) {
      if (typeof schema[name] === 'boolean') delete schema[name];
    }
    if (isRecord(properties)) {
      const fields = Object.entries(properties).map(([name, part]) => [name, inside(part)]);
      schema.properties = Object.fromEntries(fields);
      const needed = namesIn(required).filter((name) => Object.hasOwn(properties, name));
      if (needed.length > 0) schema.required = needed;
    }
    if (Array.isArray(items)) schema.items = { anyOf: items.map(inside) };
    else if (items || known.includes('array')) schema.items = inside(items);
    const choice = recordsIn(anyOf).map(inside);
    if (choice.length > 0) schema.anyOf = choice;
    const all = recordsIn(allOf).map(inside);
    return fitValues(all.length > 0 ? join(schema, all, false) : schema);
  }
}

/** The arguments of a tool as the strictest maker reads them: one object that says what each list holds,
 * without references. Whoever wrote the tool had others in mind. */
export function fitSchema(given: Fields): Fields {
  const { anyOf, ...schema } = new Fitter(given).fit(given);
  return join({ ...schema, type: 'object' }, recordsIn(anyOf), true);
}

const LONGEST_TEXT = 1024;

/** As much of a description as OpenAI reads, up to the end of a word. */
export const fitDescription = (text: string): string =>
  text.length <= LONGEST_TEXT
    ? text
    : `${text.slice(0, LONGEST_TEXT - 2).replace(/\s+\S*$/, '')} …`;
