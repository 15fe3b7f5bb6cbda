/** SQL for a field of a JSON column, in questions that pass over the records of several accounts: one
 * that cannot be read counts as empty there, and harms nobody else. */
export const readField = (column: string, path: string): string =>
  `CASE WHEN json_valid(${column}) THEN ${column} ->> '${path}' END`;
