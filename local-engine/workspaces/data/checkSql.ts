export const tokens =
  /'(?:[^']|'')*'|"(?:[^"]|"")*"|`(?:[^`]|``)*`|\[[^\]]*(?:\]|$)|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|;|\w+|\S/g;

const allowedStatements = /^(select|with|values|insert|replace|update|delete|create|drop|alter)$/i;
const allowedCreations = /^(temp|temporary|table|view|index|unique)$/i;

/**
 * Functions and tables of SQLite that reach files, other databases or internals. SQL has no way
 * to abbreviate or compose a name, so a search of the text finds them in any kind of quotes.
 */
export const unsafeNames =
  /\b(readfile|writefile|fsdir|load_extension|sha3_query|fts3_tokenizer|carray|sqlite_dbpage|sqlite_stmt|sqlite_crypt|sqlite_log|sqlite3mc\w*|libsql_\w*|pragma_\w+)\b/i;
/**
 * The functions that SQL may call. The database driver has many more, and some of them write behind the end of
 * their memory.
 */
export const knownFunctions = new RegExp(
  `^(?:${[
    'abs|avg|char|coalesce|concat|count|format|glob|group_concat|hex|ifnull|iif|instr|length|like|lower|ltrim',
    'max|min|nullif|octet_length|printf|quote|random|randomblob|replace|round|rtrim|sign|soundex|sqlite_version',
    'string_agg|substr|substring|sum|total|total_changes|trim|typeof|unhex|unicode|upper|uuid|zeroblob',
    'changes|last_insert_rowid|regexpi?|likelihood|likely|unlikely|generate_series|jsonb?(?:_\\w+)?',
    'date|datetime|julianday|strftime|time|timediff|unixepoch',
    'cume_dist|dense_rank|first_value|lag|last_value|lead|nth_value|ntile|percent_rank|rank|row_number',
    'a?(?:cos|sin|tan)h?|atan2|ceil|ceiling|degrees|exp|floor|ln|log|log10|log2|mod|pi|pow|power|radians|sqrt|trunc',
    'median|mode|stdev|variance|lower_quartile|upper_quartile',
  ].join('|')})$`,
);
/** The tables that Tolva keeps beside those of the bot. */
const ownNames = /\btolva_\w*/i;

export class InvalidSqlError extends Error {}

const tokenize = (sql: string): string[] =>
  (sql.match(tokens) ?? []).filter((token) => !/^(--|\/\*)/.test(token));

/**
 * Whether a statement only reads data. When in doubt it counts as a change, which only costs a
 * copy of the tables.
 */
export const isReadOnly = (sql: string): boolean =>
  /^(select|values)$/i.test(tokenize(sql)[0] ?? '') ||
  !/\b(insert|replace|update|delete|create|drop|alter)\b/i.test(sql);

/** Whether a statement has removed or overwritten data. Quoted words are never keywords. */
export function removesData(sql: string, result: unknown): boolean {
  const words = tokenize(sql).map((word) => word.toLowerCase());
  if (words.some((word) => /^(drop|alter)$/.test(word))) return true;
  const hasChanged = (result as { changes?: number } | undefined)?.changes !== 0;
  // `replace` is also the name of a function, so it counts only before `into`.
  const isLoss = (word: string, index: number) =>
    /^(delete|update)$/.test(word) || (word === 'replace' && words[index + 1] === 'into');
  return hasChanged && words.some(isLoss);
}

/** Throws unless the text is a single statement that uses only the bot's own tables. */
export function checkSql(sql: string): void {
  const found = unsafeNames.exec(sql) ?? ownNames.exec(sql);
  if (found) throw new InvalidSqlError(`"${found[0]}" cannot be used here.`);
  const words = tokenize(sql);
  const end = words.indexOf(';');
  if (end >= 0 && words.slice(end).some((word) => word !== ';')) {
    throw new InvalidSqlError('Give one statement at a time.');
  }
  const [first = '', second = ''] = words;
  if (!first) throw new InvalidSqlError('The SQL statement is missing.');
  const isCreation = /^create$/i.test(first);
  if (!allowedStatements.test(first) || (isCreation && !allowedCreations.test(second))) {
    throw new InvalidSqlError('You can only query and change your own tables here.');
  }
}
