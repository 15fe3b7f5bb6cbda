const tokens =
  /'(?:[^']|'')*'|"(?:[^"]|"")*"|`(?:[^`]|``)*`|\[[^\]]*(?:\]|$)|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|;|\w+|\S/g;

const beginnings = /^(select|with|values|insert|replace|update|delete|create|drop|alter)$/i;
const creations = /^(temp|temporary|table|view|index|unique)$/i;

/** What SQLite offers for files, further databases and its own inside. A name is written out in full
 * wherever it is used, so that it is enough to look for it, in whatever quotes it stands. */
const closed =
  /\b(readfile|writefile|fsdir|load_extension|sha3_query|fts3_tokenizer|carray|sqlite_dbpage|sqlite_stmt|sqlite_crypt|sqlite_log|sqlite3mc\w*|libsql_\w*|pragma_\w+|tolva_\w*)\b/i;

export class SqlRefusal extends Error {}

const wordsOf = (sql: string): string[] =>
  (sql.match(tokens) ?? []).filter((token) => !/^(--|\/\*)/.test(token));

/** A doubtful one takes the way of a change, which costs a copy. */
export const isQuestion = (sql: string): boolean =>
  /^(select|values)$/i.test(wordsOf(sql)[0] ?? '') ||
  !/\b(insert|replace|update|delete|create|drop|alter)\b/i.test(sql);

/** Whether a statement has taken away something that stood in the tables; words in quotes never do. */
export function hasLost(sql: string, result: unknown): boolean {
  const words = wordsOf(sql).map((word) => word.toLowerCase());
  if (words.some((word) => /^(drop|alter)$/.test(word))) return true;
  const hasChanged = (result as { changes?: number } | undefined)?.changes !== 0;
  // There is a function of the name "replace", too.
  const isLoss = (word: string, place: number) =>
    /^(delete|update)$/.test(word) || (word === 'replace' && words[place + 1] === 'into');
  return hasChanged && words.some(isLoss);
}

/** Refuses everything but one statement on the bot's own tables. */
export function checkSql(sql: string): void {
  const found = closed.exec(sql);
  if (found) throw new SqlRefusal(`"${found[0]}" cannot be used here.`);
  const words = wordsOf(sql);
  const end = words.indexOf(';');
  if (end >= 0 && words.slice(end).some((word) => word !== ';')) {
    throw new SqlRefusal('Give one statement at a time.');
  }
  const [first = '', second = ''] = words;
  const isCreation = /^create$/i.test(first);
  if (!beginnings.test(first) || (isCreation && !creations.test(second))) {
    throw new SqlRefusal('Only questions and changes of your own tables are possible here.');
  }
}
