import { languageOf, translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import type { Answer } from '../turn/turn';

/**
 * Only these fields hold text for people. All others hold names and kinds that the client knows.
 */
const translatedFields =
  /^(text|html|title|subtitle|label|description|placeholder|reason|site|options)$/;

function translateValue<Value>(w: Workspace, value: Value, name = ''): Value {
  if (typeof value === 'string')
    return (translatedFields.test(name) ? translate(w, value) : value) as Value;
  if (Array.isArray(value)) return value.map((item) => translateValue(w, item, name)) as Value;
  if (typeof value !== 'object' || value === null || ArrayBuffer.isView(value)) return value;
  // These fields are translated later, for each reader.
  if (name === 'words' || name === 'wording') return value;
  const entries = Object.entries(value).map(([key, part]) => [key, translateValue(w, part, key)]);
  return Object.fromEntries(entries) as Value;
}

/** Translates all texts of an answer that the catalogue contains. */
export function translateAnswer(w: Workspace, answer: Answer): Answer {
  const { beforeStore, ...parts } = answer;
  if (languageOf(w) === 'en') return answer;
  return {
    ...translateValue(w, parts),
    ...(beforeStore && { beforeStore: () => translateValue(w, beforeStore()) }),
  };
}
