const tokens =
  /'(?:[^']|'')*'|"(?:[^"]|"")*"|`(?:[^`]|``)*`|\[[^\]]*(?:\]|$)|--[^\n]*|\/\*[\s\S]*?(?:\*\/|$)|;|\w+|\S/g;

const allowedStatements = /^(select|with|values|insert|replace|update|delete|create|drop|alter)$/i;
const allowedCreations = /^(temp|temporary|table|view|index|unique)$/i;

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
  const found = ownNames.exec(sql);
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
