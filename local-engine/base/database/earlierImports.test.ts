import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { skillFileText } from '../../../src/engine/migration/agentPackage';
import { restoreRelease } from '../../testing/restoreRelease';
import { hashOf } from '../ids';
import { Database } from './database';
import { earlierImports } from './earlierImports';
import { migrate } from './migrate';
import { migrations } from './migrations';

let folder: string;
let db: Database;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tolva-earlier-'));
  restoreRelease('imports-2026', folder);
  db = new Database(join(folder, 'tolva.db'));
  migrate(db, { steps: migrations.slice(0, migrations.indexOf(earlierImports)) });
});
afterEach(() => {
  db.close();
  rmSync(folder, { recursive: true, force: true });
});

const botOf = (agentId: string) =>
  db.first<{ botId: string }>('SELECT botId FROM importedAgents WHERE agentId = ?', agentId)
    ?.botId ?? '';

it('gives each piece of a document and each routine its own note', () => {
  const botId = botOf('garden');
  const addSkill = (name: string, description: string, body: string) =>
    db.run(
      "INSERT INTO skills VALUES (?, ?, ?, 'claude', 0, 0)",
      ...[botId, name, skillFileText(name, description, body)],
    );
  const note = (kind: string, name: string, item: string) =>
    db.run("INSERT INTO importedParts VALUES (?, ?, ?, 'v', ?, 'c')", botId, kind, name, item);
  addSkill('claude-garden-plan', 'plan.md (1/2)', 'Beds');
  addSkill('claude-garden-plan-2', 'plan.md (2/2)', 'Paths');
  for (const item of ['claude-garden-plan', 'claude-garden-plan-2', 'claude-garden-plan-3'])
    note('skill', 'plan.md', item);
  note('skill', 'Tea time', 'tea-time');
  for (const id of ['r1', 'r2']) {
    db.run(
      `INSERT INTO routines (id, accountId, botId, name, prompt, isEnabled, schedule, updatedAt)
        SELECT ?, accountId, id, 'Water', '', 0, '{}', 0 FROM bots WHERE id = ?`,
      ...[id, botId],
    );
  }
  note('routine', 'Water 2', 'r2');
  migrate(db);
  const notes = db.all<{ kind: string; name: string; version: string; item: string }>(
    `SELECT kind, name, version, item FROM importedParts
      WHERE botId = ? AND kind <> 'memory' ORDER BY kind, name, item`,
    botId,
  );
  expect(notes.map((one) => Object.values(one))).toEqual([
    ['document', 'plan.md', hashOf('Beds'), 'claude-garden-plan'],
    ['document', 'plan.md\n2', hashOf('Paths'), 'claude-garden-plan-2'],
    // The user has deleted this piece.
    ['document', 'plan.md\n3', 'v', 'claude-garden-plan-3'],
    ['document', 'pruning.md', hashOf('Cut in winter.'), 'claude-garden-pruning'],
    ['document', 'soil.md', hashOf('Clay, with some sand.'), 'claude-garden-soil'],
    ['document', 'water.md', hashOf('Twice a week.'), 'claude-garden-water'],
    ['routine', 'Water', '', 'r1'],
    ['routine', 'Water', 'v', 'r2'],
    ['skill', 'tea-time', 'v', 'tea-time'],
  ]);
});

it('knows only one of the bots that were created several times', () => {
  const listNames = () =>
    db
      .all<{ name: string }>(
        `SELECT bots.record ->> '$.name' AS name FROM importedAgents JOIN bots ON bots.id = botId
          WHERE platform = 'grok_bot' AND agentId <> 'grok-main' ORDER BY name`,
      )
      .map(({ name }) => name);
  // Two bots of one file have the same name.
  const [vera, anna] = [botOf('grok-bot-1'), botOf('grok-bot-2')];
  db.run("UPDATE bots SET record = json_set(record, '$.name', 'Вера') WHERE id = ?", anna);
  expect(listNames()).toEqual([
    'Researcher',
    'Researcher',
    'Scout',
    'Анна',
    'Вера',
    'Вера',
    'Вера',
  ]);
  migrate(db);
  expect(listNames()).toEqual(['Researcher', 'Scout', 'Анна', 'Вера', 'Вера']);
  const isKnown = 'SELECT 1 FROM importedAgents WHERE botId = ? AND owner = botId';
  expect([vera, anna].map((id) => db.all(isKnown, id).length)).toEqual([1, 1]);
});

it.each([
  "INSERT INTO movedBots (botId, record) SELECT id, '{' FROM bots LIMIT 1",
  "UPDATE bots SET record = '{' WHERE id IN (SELECT botId FROM importedAgents)",
  "UPDATE threads SET record = '{' WHERE botId IN (SELECT botId FROM importedAgents)",
])('is not stopped by a damaged record: %s', (damage) => {
  db.exec(damage);
  expect(() => migrate(db)).not.toThrow();
});
