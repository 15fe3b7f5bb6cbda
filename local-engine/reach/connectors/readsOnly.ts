import type { ServerTool } from './servers';

const listed = (words: string): string[] => words.trim().split(/\s+/);

/** Nothing but a change is ever called by these, wherever they stand in a name. */
const always = listed(`
  create deactivate delete destroy erase insert modify overwrite purge remove rename rewrite terminate
  truncate uninstall unpublish unsubscribe upsert wipe write`);
/** These also name what is read, behind another verb: "check update". */
const first = listed(`
  add append archive assign cancel clear deploy disable drop edit empty enable install invite kill
  manage move patch pay publish purchase put replace reset revoke save send set store submit transfer
  trash update upload`);
/** And these before one, as in "order list". */
const alone = listed(`
  approve ban block book buy close comment commit copy execute grant import lock log mark merge order
  post push react reply restore schedule share start stop sync toggle trigger`);
const readers = new Set(
  listed(`
    browse check count describe download export fetch find get inspect list look lookup preview query
    read retrieve search show summarize test validate view`),
);

const clear = new Set([...always, ...first]);
const changers = new Set([...clear, ...alone]);
/** "Deletes" and "empties", as a description says it. */
const inThirdPerson = (verb: string): string =>
  /(s|sh|ch|x|z|o)$/.test(verb) ? `${verb}es` : verb.replace(/([^aeiou])y$/, '$1ie').concat('s');
const spoken = new Set([...changers].map(inThirdPerson));
const spokenClear = new Set([...clear].map(inThirdPerson));
const russian =
  /^(добав|запис|замен|измен|обнов|опла|опублик|отмен|отправ|очи[сщ]|перемещ|переименов|публик|сотр|стира|созда|удал)/;

/** The first verb of a name says what the tool does, and so does each one behind an "and". */
function nameSpeaksOfChange(name: string): boolean {
  const words = name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .split(/[^\p{L}]+/u);
  if (always.some((verb) => words.includes(verb))) return true;
  const parts = words.join(' ').split(/ (?:and|then|or) /);
  return parts.some((part) => {
    const verbs = part.split(' ').filter((word) => readers.has(word) || changers.has(word));
    const [verb = ''] = verbs;
    return clear.has(verb) || (changers.has(verb) && !verbs.some((one) => readers.has(one)));
  });
}

/** How a sentence begins is what it says of the tool. Later ones also tell how to call it. */
function sentenceSpeaksOfChange(sentence: string, place: number): boolean {
  const words = sentence
    .toLowerCase()
    .replace(/^\W*(this (tool|function) |it |also |then |and )*((will|can) )?/, '')
    .split(/[^\p{L}']+/u)
    .filter((word) => word && !/^(permanently|immediately|automatically|irreversibly)$/.test(word));
  const [verb = ''] = words;
  if (spoken.has(verb) || russian.test(verb) || (place === 0 && changers.has(verb))) return true;
  return words.some(
    (word, index) =>
      /^(and|then|or)$/.test(words[index - 1] ?? '') &&
      (spokenClear.has(word) || (place === 0 && clear.has(word))),
  );
}

/** Whether a tool of a foreign service only reads: it must say so, and nothing else about itself may
 * speak against it. */
export const readsOnly = ({ name, description, isReading }: ServerTool): boolean =>
  isReading &&
  !nameSpeaksOfChange(name) &&
  !description
    .slice(0, 2000)
    .split(/[.;!?\n]+\s*/)
    .filter(Boolean)
    .some((sentence, place) =>
      sentence.split(':').some((part) => sentenceSpeaksOfChange(part, place)),
    );
