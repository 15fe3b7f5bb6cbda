/**
 * Returns the SQL expression for a field of a JSON column. An invalid record counts as NULL:
 * otherwise the record of one account could make a query over all accounts fail.
 */
export const jsonFieldSql = (column: string, path: string): string =>
  `CASE WHEN json_valid(${column}) THEN ${column} ->> '${path}' END`;
