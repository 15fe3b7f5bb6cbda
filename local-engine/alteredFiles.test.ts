import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { convertExportZip } from '../src/migration/converters/convertExportZip';
import { writeZip } from '../src/migration/testing/writeZip';
import { Database, type Value } from './base/database/database';
import { ApiError } from './base/http/apiError';
import { newId } from './base/ids';
import { workspaceOf } from './context';
import { api } from './routes';
import { Guest } from './sharing/testSharing';
import { TestEngine } from './testEngine';
import { fillWorkspace } from './testFullWorkspace';
import { checkContents, checkSnapshot } from './workspaces/backup/checkSnapshot';
import { replaceIds } from './workspaces/backup/replaceIds';
import {
  databasePathIn,
  listColumns,
  listWorkspaceTables,
  restoreSnapshot,
  takeSnapshot,
} from './workspaces/backup/snapshot';

/** What each kind of value is replaced by. The fields take turns, so that all are tried. */
const replacements: Record<string, unknown[]> = {
  number: [1e-9, -5, 9e15, null, ''],
  string: ['', 'unknown', null, -5],
  other: [null, '', -5],
};
let turn = 0;
function replace(value: unknown): unknown {
  const choices = replacements[typeof value] ?? replacements.other ?? [];
  turn += 1;
  return choices[turn % choices.length];
}

/**
 * All altered files are checked, but only one of so many accounts is opened again, because its
 * lists take much longer.
 */
const OPENED_SHARE = 5;
const isOpened = (_: unknown, at: number): boolean => at % OPENED_SHARE === 0;

interface Alteration {
  name: string;
  json: string;
}

/**
 * Returns copies of a JSON text with one field changed in each. `seen` has the fields that were
 * changed in other records of the same kind. Of a list, only the first item is changed.
 */
function alterJson(json: string, seen = new Set<string>()): Alteration[] {
  const root = { value: JSON.parse(json) };
  const found: Alteration[] = [];
  const alterFields = (parent: Record<string, unknown>, path: string) => {
    const isList = Array.isArray(parent);
    for (const name of isList ? Object.keys(parent).slice(0, 1) : Object.keys(parent)) {
      const field = isList ? `${path}[]` : `${path}.${name}`;
      const value = parent[name];
      if (!seen.has(field)) {
        parent[name] = replace(value);
        found.push({
          name: `${field} = ${JSON.stringify(parent[name])}`,
          json: JSON.stringify(root.value),
        });
        parent[name] = value;
      }
      seen.add(field);
      if (typeof value === 'object' && value !== null) alterFields(Object(value), field);
    }
  };
  alterFields(root, '');
  const [first] = Object.keys(Object(root.value));
  if (first && !seen.has('twice')) {
    const twice = json.replace('{', `{${JSON.stringify(first)}:null,`);
    found.push({ name: `${first} twice`, json: twice });
  }
  seen.add('twice');
  return found;
}

interface ChangedCell {
  name: string;
  table: string;
  column: string;
  rowId: number;
  value: Value;
}

/** Returns changes of all columns of a snapshot, and of all fields in its JSON columns. */
function alterSnapshot(folder: string): ChangedCell[] {
  const copy = new Database(databasePathIn(folder));
  const tables = [...listWorkspaceTables(copy), 'accounts'].map((table) => ({
    table,
    // The numbers of the rows are not copied.
    columns: listColumns(copy, table).filter(({ type, pk }) => type !== 'INTEGER' || pk !== 1),
    rows: copy.all<Record<string, Value> & { rowId: number }>(
      `SELECT rowid AS rowId, * FROM "${table}" ORDER BY rowid`,
    ),
  }));
  copy.close();
  expect(tables.filter(({ rows }) => rows.length === 0).map(({ table }) => table)).toEqual([
    'feedback',
  ]);
  return tables.flatMap(({ table, columns, rows }) =>
    columns.flatMap(({ name: column }): ChangedCell[] => {
      const seen = new Set<string>();
      const filled = rows.filter((row) => row[column] !== null);
      const isJson = filled.some((row) => String(row[column]).startsWith('{'));
      if (isJson) {
        return filled.flatMap((row) =>
          alterJson(String(row[column]), seen).map(({ name, json }) => ({
            ...{ name: `${table}.${column}${name}`, table, column },
            ...{ rowId: row.rowId, value: json },
          })),
        );
      }
      const [row] = filled;
      const value = replace(row?.[column]) as Value;
      const name = `${table}.${column} = ${value}`;
      return row ? [{ name, table, column, rowId: row.rowId, value }] : [];
    }),
  );
}

const changeCell = (copy: Database, { table, column, rowId, value }: ChangedCell) =>
  copy.run(`UPDATE "${table}" SET "${column}" = ? WHERE rowid = ?`, value, rowId);

/** Returns the changes with which a backup can still be restored. */
function findAccepted(folder: string, cells: ChangedCell[], failures: string[]): ChangedCell[] {
  const copy = new Database(databasePathIn(folder));
  const accept = new Error('This is rolled back, so that the next change starts afresh.');
  const isAccepted = (cell: ChangedCell): boolean => {
    try {
      return copy.transaction(() => {
        copy.exec('PRAGMA defer_foreign_keys = ON');
        changeCell(copy, cell);
        checkContents(copy, folder);
        throw accept;
      });
    } catch (error) {
      const isRefused = error instanceof ApiError || /constraint failed/.test(String(error));
      if (error !== accept && !isRefused) failures.push(`${cell.name}: ${error}`);
      return error === accept;
    }
  };
  const accepted = cells.filter(isAccepted);
  copy.close();
  return accepted;
}

const messages = ['Which apples keep?', 'Boskoop.'].map((text, at) => ({
  ...{ uuid: `m${at}`, text, sender: at === 0 ? 'human' : 'assistant' },
  created_at: '2024-01-01T00:00:00Z',
}));
/** The export of another assistant, as the client sends it. */
const makeExport = () =>
  convertExportZip(
    writeZip(
      Object.entries({
        users: [{ uuid: 'ada' }],
        conversations: [{ uuid: 'c', name: 'Apples', project_uuid: 'p', chat_messages: messages }],
        memories: [{ conversations_memory: 'The user is called Ada.' }],
        projects: [{ uuid: 'p', name: 'Garden', prompt_template: 'Answer like a gardener.' }],
      }).map(([name, content]) => ({ name: `${name}.json`, content: JSON.stringify(content) })),
    ),
    Date.UTC(2024, 5, 1),
  );

/**
 * The paths of all lists that need no id, without streams and what only the owner may see. The
 * storage and the library go through the rows of all accounts, which are too many here.
 */
const lists = [...new Set(api.routes.flatMap(({ method, path }) => (method === 'GET' ? path : [])))]
  .filter(
    (path) =>
      !/:|^\/(events|outside|setup-import|cli-candidates|tolva-storage|tolva-library)/.test(path),
  )
  .map((path) => (path === '/usage' ? '/usage?from=2026-12-01&to=2027-12-01' : path));

/** Opens every list of an account. Returns those that have failed. */
async function openLists(guest: Guest): Promise<string[]> {
  const failed: string[] = [];
  const open = async (path: string) => {
    const { status, body } = await guest.call('GET', `/api${path}`);
    if (status >= 500) failed.push(`${path}: ${JSON.stringify(body)}`);
  };
  for (const path of lists) await open(path);
  if (failed.length > 0) return failed;
  for (const { id, threadId } of await guest.bots()) {
    for (const part of ['threads', 'memory', 'memory/journal', 'skills', 'always-allow', 'library'])
      await open(`/bots/${id}/${part}`);
    await open(`/threads/${threadId}/messages`);
  }
  return failed;
}

// Hundreds of files are read here, so a busy machine needs more than the usual time.
const options = { timeout: 600_000 };
test('no altered backup, team file or export stops the engine or a list', options, async () => {
  let tolva = await TestEngine.start();
  const w = workspaceOf(tolva.engine, 'local');
  await fillWorkspace(tolva, w);
  // Hundreds of accounts are created here, and none of them has to survive a power cut.
  tolva.engine.db.exec('PRAGMA synchronous = OFF');
  const failures: string[] = [];
  const people: { name: string; guest: Guest }[] = [];
  const addPerson = (name: string) => {
    const guest = new Guest(tolva, `${newId()}@example.test`);
    people.push({ name, guest });
    return guest;
  };

  const team = (await tolva.call('POST', '/api/teams/export', { format: 'backup', name: 'A' }))
    .body;
  const files: [path: string, json: string][] = [
    ['/api/teams/import', JSON.stringify(team)],
    ['/api/tolva-migration/import', JSON.stringify({ document: await makeExport() })],
  ];
  for (const [path, file] of files) {
    for (const { name, json: body } of alterJson(file)) {
      const { headers } = addPerson(`${path}${name}`);
      const request = {
        method: 'POST',
        headers: { ...headers, 'content-type': 'application/json' },
      };
      const answer = await tolva.fetch(path, { ...request, body });
      if (answer.status >= 500) failures.push(`${path}${name}: ${await answer.text()}`);
    }
  }

  const folder = mkdtempSync(join(tolva.folder, 'backup-'));
  await takeSnapshot(w, folder);
  const accepted = findAccepted(folder, alterSnapshot(folder), failures);
  const opened = people.splice(0).filter(isOpened);
  for (const cell of accepted.filter(isOpened)) {
    const altered = join(tolva.folder, 'altered');
    cpSync(folder, altered, { recursive: true });
    const copy = new Database(databasePathIn(altered));
    changeCell(copy, cell);
    copy.close();
    await checkSnapshot(altered);
    const home = workspaceOf(tolva.engine, addPerson(cell.name).accountId);
    await replaceIds(home, altered);
    restoreSnapshot(home, altered);
    rmSync(altered, { recursive: true });
  }

  tolva = await tolva.restart();
  tolva.engine.db.exec('PRAGMA synchronous = OFF');
  for (const { name, guest } of [...opened, ...people]) {
    guest.tolva = tolva;
    failures.push(...(await openLists(guest)).map((failure) => `${name} → ${failure}`));
  }
  expect(failures).toEqual([]);
  expect((await tolva.ask('thanks')).text).toContain('You are welcome');
  await tolva.remove();
});
