import { asFields, asRecords, isRecord } from '../../base/http/input';
import type { ServerTool } from './mcpServers';

const splitWords = (words: string): string[] => words.trim().split(/\s+/);

const finalVerbs = new Set<string>();
/** Lists verbs. Those with "!" delete something whole, publish or send it. */
const listChanges = (verbs: string): string[] =>
  splitWords(verbs).map((marked) => {
    const verb = marked.replace('!', '');
    if (verb !== marked) finalVerbs.add(verb);
    return verb;
  });

/** These verbs mean a change anywhere in a tool's name. */
const alwaysChanging = listChanges(`
  create deactivate delete! destroy! erase! insert modify overwrite purge! remove! rename rewrite rm!
  rmdir! terminate! truncate! uninstall! unlink! unpublish unsubscribe upsert wipe! write`);
/** These verbs mean a change unless a reading verb comes first, as in "check update". */
const changingAsFirstVerb = listChanges(`
  add append archive assign cancel clear deploy! disable drop! edit empty enable install invite kill
  manage move patch pay publish! purchase put replace reset revoke save send! set store submit transfer
  trash! update upload`);
/** These words mean a change unless the name also has a reading verb, as in "order list". */
const changingWithoutReadVerb = listChanges(`
  approve ban block book buy clean! close comment! commit copy execute forward! grant import lock log
  mark merge! order post! push! react reply! restore schedule share! start stop sync toggle trigger
  tweet!`);
const readVerbs = new Set(
  splitWords(`
    browse check count describe download export fetch find get inspect list look lookup preview query
    read retrieve search show sql summarize test validate view`),
);

const clearChangeVerbs = new Set([...alwaysChanging, ...changingAsFirstVerb]);
const changeVerbs = new Set([...clearChangeVerbs, ...changingWithoutReadVerb]);
/** Descriptions often begin with a verb in the third person, such as "Deletes" or "Empties". */
const toThirdPerson = (verb: string): string =>
  /(s|sh|ch|x|z|o)$/.test(verb) ? `${verb}es` : verb.replace(/([^aeiou])y$/, '$1ie').concat('s');
const thirdPersonVerbs = new Set([...changeVerbs].map(toThirdPerson));
const clearThirdPersonVerbs = new Set([...clearChangeVerbs].map(toThirdPerson));
const russianChangeVerbs =
  /^(добав|запис|замен|измен|обнов|опла|опублик|отмен|отправ|очи[сщ]|перемещ|переименов|публик|сотр|стира|созда|удал)/;

const listWords = (name: string): string[] =>
  name
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .toLowerCase()
    .split(/[^\p{L}]+/u);

/**
 * Whether a tool only reads by its name, if its service marks none. "search_replace" changes something. Some
 * services begin the names of all their `tools` with their own, as in "excel_read_sheet".
 */
export function hasReadingName(name: string, tools: Pick<ServerTool, 'name'>[] = []): boolean {
  const words = listWords(name);
  const isPrefixed =
    tools.length > 1 && tools.every((tool) => listWords(tool.name)[0] === words[0]);
  // As in "git_status", but "status_change" and "show_notification" do more.
  const isState =
    isPrefixed && /^(log|show|status|diff( (un)?staged)?)$/.test(words.slice(1).join(' '));
  const readingWord = /^(describe|find|get|list|read|retrieve|search)$/;
  return (
    (isState || words.slice(0, isPrefixed ? 2 : 1).some((word) => readingWord.test(word))) &&
    !words.some((word) => word === 'and' || clearChangeVerbs.has(word))
  );
}

/** Returns the words before and after each "and", "then" or "or". */
const listParts = (name: string): string[][] =>
  listWords(name)
    .join(' ')
    // After another word, as in "git log", a log is something to read.
    .replace(/ log$/, '')
    .split(/ (?:and|then|or) /)
    .map((part) => part.split(' '));

/** Returns whether a tool deletes something whole or sends it to others, by its name. */
export const isFinal = (name: string): boolean =>
  listParts(name).some((words) => {
    const isPart = words.some((word) => /^(cell|column|line|range|row)s?$/.test(word));
    const isReading = words.some((word) => readVerbs.has(word));
    return words.some(
      (word) =>
        finalVerbs.has(word) &&
        !(isPart && /^(delete|merge)$/.test(word)) &&
        !(isReading && changingWithoutReadVerb.includes(word)),
    );
  });

/** Checks the first verb of each part of a tool's name. */
function hasChangingName(name: string): boolean {
  const words = listWords(name);
  if (alwaysChanging.some((verb) => words.includes(verb))) return true;
  return listParts(name).some((part) => {
    const verbs = part.filter((word) => readVerbs.has(word) || changeVerbs.has(word));
    const [verb = ''] = verbs;
    return (
      clearChangeVerbs.has(verb) ||
      (changeVerbs.has(verb) && !verbs.some((one) => readVerbs.has(one)))
    );
  });
}

/**
 * Checks the beginning of a sentence in a description, which says what the tool does. Imperatives
 * only count in the first sentence, because later ones explain how to call the tool.
 */
function describesChange(sentence: string, sentenceIndex: number): boolean {
  const words = sentence
    .toLowerCase()
    .replace(/^\W*(this (tool|function) |it |also |then |and )*((will|can) )?/, '')
    .split(/[^\p{L}']+/u)
    .filter((word) => word && !/^(permanently|immediately|automatically|irreversibly)$/.test(word));
  const [verb = ''] = words;
  // "Execute a SELECT query", "Execute SQL queries (read-only)"
  const isSelecting =
    words.some((word) => /^(select|read)$/.test(word)) &&
    !words.some((word) => clearChangeVerbs.has(word));
  if (
    thirdPersonVerbs.has(verb) ||
    russianChangeVerbs.test(verb) ||
    (sentenceIndex === 0 && changeVerbs.has(verb) && !isSelecting)
  )
    return true;
  return words.some(
    (word, index) =>
      /^(and|then|or)$/.test(words[index - 1] ?? '') &&
      (clearThirdPersonVerbs.has(word) || (sentenceIndex === 0 && clearChangeVerbs.has(word))),
  );
}

/**
 * Returns whether a tool of a connected server only reads. The server must say so, and neither
 * the name nor the description may suggest a change.
 */
export const isReadOnlyTool = ({ name, description, isReading }: ServerTool): boolean =>
  isReading &&
  !hasChangingName(name) &&
  !description
    .slice(0, 2000)
    .split(/[.;!?\n]+\s*/)
    .filter(Boolean)
    .some((sentence, index) => sentence.split(':').some((part) => describesChange(part, index)));

/** Returns whether a value, or a part of it, stands in a field that is wanted by its description. */
function hasField(
  schema: unknown,
  value: unknown,
  isWanted: (description: string, field: string, value: unknown) => boolean,
): boolean {
  const { properties, items, anyOf } = asFields(schema);
  if (Array.isArray(value)) return value.some((part) => hasField(items, part, isWanted));
  return (
    asRecords(anyOf).some((one) => hasField(one, value, isWanted)) ||
    Object.entries(asFields(value)).some(([field, part]) => {
      const own = asFields(asFields(properties)[field]);
      return (
        (Boolean(part) && isWanted(String(own.description ?? ''), field, part)) ||
        hasField(own, part, isWanted)
      );
    })
  );
}

/** Tools that are marked as reading because they change nothing in their service, but save a file here. */
const makesFile = /captur|download|export|screenshot|(get|read).*(attachment|blob|object)/i;
const beginsToMakeFile = /^\W*(captures?|downloads?|exports?|takes?\b.*\bscreenshots?)\b/i;
const fileField = /(path|(?<!pro)file|folder|dir(ectory)?)(name)?$/i;

/** Such as "output", "saveTo", "local_path" and "out_dir", but not "outputFormat" or "to_timezone" */
function isOutputField(field: string): boolean {
  const words = field.replace(fileField, '').split(/[_-]|(?=[A-Z])/);
  const lastWord = words.filter(Boolean).at(-1) ?? '';
  return (
    /^(download|into|local|target|to)$/i.test(lastWord) ||
    (words.some((word) => /^(out(put)?|save|writes?|dest(ination)?)$/i.test(word)) &&
      !/(format|type)$/i.test(field))
  );
}

/** Such as ".js" and ".so.1", but not the end of a version such as "v1.2" or of a time such as "10:00:00.000Z" */
export const fileEnding = /\.(so[.\d]*|(?!\d+$|\d{3,}Z$)\w+)$/i;

/** Such as "site/a", "a.js" and "Makefile", but no date, addresses of people or word such as "json" */
const isFileName = (text: string): boolean =>
  /\p{L}/u.test(text) &&
  !/^[^\\/]*@[^\\/]*$/.test(text) &&
  (/[\\/]|file$/i.test(text) || fileEnding.test(text));

/** A goal can also be a branch such as "origin/main", a range such as "main..dev", or a page. */
const isOtherGoal = (field: string, text: string): boolean =>
  /^(to|target)$/i.test(field) &&
  (/^https?:|[^\s./\\]\.{2,3}[^\s./\\]/i.test(text) ||
    !(fileEnding.test(text) || /^([a-z]:|~)?[\\/]/i.test(text)));

/** Any text in a field such as "local_path" is a name. Mails have folders too, such as "INBOX". */
const namesFile = (field: string, value: unknown): boolean =>
  (isFileName(String(value)) && !isOtherGoal(field, String(value))) ||
  (Boolean(value) && fileField.test(field) && !/folder(name)?$/i.test(field));

/** An option such as "--output=a.txt", which a program passes on to a command */
const option = /(?<!\S)--([a-z][\w-]*)(?:[=\s]+(\S+))?/gi;

/** What is looked for can mention options, as in "prettier --write". */
const searchField = /prompt|quer|question|search|thought|topic/i;

/**
 * Returns whether an argument is wanted, or an option in it: that counts like an argument of its own. In a
 * query of MongoDB, names with "$" are no arguments.
 */
function hasArgument(
  input: unknown,
  isWanted: (field: string, value: unknown) => boolean,
  field = '',
): boolean {
  if (Array.isArray(input)) return input.some((part) => hasArgument(part, isWanted, field));
  if (isRecord(input))
    return Object.entries(input).some(
      ([name, part]) => !name.startsWith('$') && hasArgument(part, isWanted, name),
    );
  return (
    isWanted(field, input) ||
    (!searchField.test(field) &&
      [...String(input).matchAll(option)].some(([, name = '', value]) =>
        [true, value].some((one) => isWanted(name, one)),
      ))
  );
}

/** Such as "delete" and "replacement", but not "fixVersion" and "update_time" */
const changesByText = /^(delete|insert|overwrite|rename|replac(e|ement))( (by|text|with))?$/;
/** Such as "fix" and "create_if_missing" */
const changesIfTrue =
  /^(auto )?(create|delete|fix|insert|overwrite|rename|repair|replace|rewrite|update|write)\b/;

function changesSomething(field: string, value: unknown): boolean {
  const name = listWords(field).join(' ');
  return value === true ? changesIfTrue.test(name) : Boolean(value) && changesByText.test(name);
}

/** A query of MongoDB that replaces or fills a collection with what it finds */
const savesQuery = /\$(out|merge)\\?["']?\s?:/;

/** How a field says that something is saved in the file that it names, also if "a store" is a shop */
const savesFile =
  /\b(dump|writes?|(saved|written) (as|at|here|into|there|to)|be (saved|written))\b|(^|to |, )stores?\b/i;

/**
 * Returns whether a call does more than its tool, which only reads: it names a file or collection for its
 * result, or says that something is to be replaced, repaired or created.
 */
export function doesMore(tool: ServerTool, input: Record<string, unknown>): boolean {
  const [purpose = ''] = tool.description.split(/[.\n]/);
  const isSaving = makesFile.test(tool.name) || beginsToMakeFile.test(purpose);
  const isOutput = (field: string) => isOutputField(field) || (isSaving && fileField.test(field));
  return (
    savesQuery.test(JSON.stringify(input)) ||
    hasArgument(
      input,
      (field, value) =>
        (isOutput(field) && namesFile(field, value)) || changesSomething(field, value),
    ) ||
    hasField(
      tool.inputSchema,
      input,
      (description, field, value) =>
        /\b(save|saving)\b(?! (context|memory|space|time|tokens))/i.test(description) ||
        (savesFile.test(description) && (value === true || namesFile(field, value))),
    )
  );
}

/** Returns whether a call runs the text of a file, which no card shows. */
export const runsFile = ({ inputSchema }: ServerTool, input: Record<string, unknown>): boolean =>
  hasField(inputSchema, input, (description) =>
    /\b(code|script) from\b.*\bfile\b/i.test(description),
  );
