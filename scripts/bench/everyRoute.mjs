import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';

const folder = join(root, 'local-engine', 'routes');

const longestValues = {
  text: (max = '400') =>
    'word '.repeat((max.includes('INFINITY') ? 900_000 : Number(max.replaceAll('_', ''))) / 5),
  texts: () => Array(500).fill('word '.repeat(80)),
  records: () => Array(100).fill({}),
  record: () => ({}),
  flag: () => true,
  number: () => 1,
};

/** Finds calls such as `input.text('name', { max: 120 })` and `name: (field) => input.text(field)`. */
const fieldReader =
  /(?:(\w+): \(field\) => )?input\s*\.(?:optional)?(text|texts|records|record|flag|number)\(\s*(?:'(\w+)'|field)(?:, \{ max: ([\d_]+|Number\.\w+))?/gi;

/** Returns a body with the longest value for each field that the code reads. */
function fillFields(code) {
  const fields = {};
  for (const [, named, kind, field = named, max] of code.matchAll(fieldReader)) {
    if (field) fields[field] ??= longestValues[kind.toLowerCase()](max);
  }
  return fields;
}

/**
 * Reads from the source code which routes take a body, and returns them with a large one each. All
 * ids in their paths are those of one bot and its thread.
 */
export function listRoutes({ id, threadId }) {
  const files = readdirSync(folder).filter((name) => !/test/i.test(name));
  return files.flatMap((name) => {
    const source = readFileSync(join(folder, name), 'utf8');
    return source.split(/\n {2}(?=\.\w+\()/).flatMap((code) => {
      const [, method, path] = /^\.(post|put|patch)\(\s*'([^']+)'/.exec(code) ?? [];
      if (!method) return [];
      const url = path
        .replace(/:threadId|(?<=^\/threads\/):id/, threadId)
        .replace(/:\w+(\{[^}]*\})?/g, id);
      // The fields of the route itself come first. Some are read by functions above the routes.
      const body = { ...fillFields(code + source), botId: id, threadId };
      return { method: method.toUpperCase(), path: `/api${url}`, name: path, body };
    });
  });
}
