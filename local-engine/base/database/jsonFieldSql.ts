/**
 * SQL for a field of a JSON column. For queries over the records of several accounts: an invalid
 * record then counts as NULL instead of failing the whole query.
 */
export const jsonFieldSql = (column: string, path: string): string =>
  `CASE WHEN json_valid(${column}) THEN ${column} ->> '${path}' END`;
