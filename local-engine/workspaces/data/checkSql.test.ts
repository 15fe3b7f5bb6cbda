/*
 * Passes SQL texts to the three checks without running them: `checkSql` either accepts or throws,
 * while `isReadOnly` and `removesData` judge the same statement side by side.
 */
import { expect, it } from 'vitest';
import { checkSql, isReadOnly, removesData } from './checkSql';

it.each([
  'SELECT day, SUM(loaves) FROM bakery GROUP BY day;',
  "/* of the week */ WITH best AS (SELECT 1) SELECT ';' FROM best -- done; really",
  'CREATE TEMP TABLE a (b)',
  `UPDATE "bakery" SET note = 'attach; it''s fine'`,
])('allows the SQL statement %s', (sql) => {
  expect(() => checkSql(sql)).not.toThrow();
});

// `CREATE TRIGGER` already fails as more than one statement, because `END` follows its semicolon,
// whereas `CREATE VIRTUAL` gets as far as the check of the second word.
it.each([
  "ATTACH '/data/tolva.db' AS engine",
  "/* select */ ATTACH '/data/tolva.db' AS engine",
  "VACUUM INTO '/tmp/copy'",
  'PRAGMA writable_schema = 1',
  'BEGIN',
  "SELECT 1; ATTACH 'x' AS y",
  'CREATE VIRTUAL TABLE pages USING sqlite_dbpage',
  'CREATE TRIGGER x AFTER INSERT ON a BEGIN SELECT 1; END',
  'DROP TABLE tolva_cards',
  '',
])('rejects the SQL statement %s', (sql) => {
  expect(() => checkSql(sql)).toThrow();
});

it.each([
  ["SELECT replace(name, 'a', 'b') FROM shop", true, false],
  ["/* all */ WITH a AS (SELECT replace(name, 'a', 'b') FROM shop) SELECT * FROM a", false, false],
  ["INSERT INTO shop VALUES ('update')", false, false],
  ['REPLACE /* it */ INTO shop VALUES (1)', false, true],
  ['INSERT OR REPLACE INTO shop VALUES (1)', false, true],
  ['WITH old AS (SELECT 1) DELETE FROM shop RETURNING id', false, true],
])('classifies %s as read-only: %s, removing data: %s', (sql, asks, loses) => {
  // The empty result has no `changes`, which differs from 0, so the words alone decide. With
  // `changes: 0`, the `DELETE` would not count as a loss.
  expect([isReadOnly(sql), removesData(sql, {})]).toEqual([asks, loses]);
});
