import { slugify } from '../../../src/engine/migration/text';
import { hashOf } from '../ids';
import type { Database } from './database';
import { listRowRanges } from './listRowRanges';

/** An entry of the migrations. `noteEarlierImports` completes it, because SQL has no hashes. */
export const earlierImports = `
  -- What bots have received from exports, so that the next one brings only what is new. "name" is
  -- the place of a thing there, "version" the hash of its text, and "item" what it became here. An
  -- item that is gone was deleted; a version that a newer one has replaced has none. "content" is
  -- the hash of what was stored. If it is empty, nobody knows whether the user has changed it.
  ALTER TABLE importedParts RENAME TO earlierParts;
  CREATE TABLE importedParts (
    botId TEXT NOT NULL REFERENCES bots (id) ON DELETE CASCADE,
    kind TEXT NOT NULL,
    name TEXT NOT NULL,
    version TEXT NOT NULL,
    item TEXT NOT NULL,
    content TEXT NOT NULL
  );
  CREATE INDEX importedPartsOfBot ON importedParts (botId, kind, version);
  INSERT INTO importedParts SELECT botId, kind, name, version, item, content FROM earlierParts
    ORDER BY rowid;
  DROP TABLE earlierParts;
  UPDATE importedParts SET item = '' WHERE kind = 'instructions';
  INSERT INTO importedParts SELECT botId, 'memory', '', card, '', '' FROM importedCards;
  -- A memory without a version: the bot has some that nobody has noted.
  INSERT INTO importedParts SELECT DISTINCT botId, 'memory', '', '', '', '' FROM importedAgents
    WHERE platform <> 'openkova_local' AND botId NOT IN (SELECT botId FROM importedCards) AND EXISTS
      (SELECT 1 FROM noteChanges WHERE noteChanges.botId = importedAgents.botId AND actor = 'user'
        AND path NOT LIKE 'memory/log/%' AND path NOT LIKE 'memory/routines-from-%');
  DROP TABLE importedCards;
  ALTER TABLE importedAgents DROP COLUMN unnotedImportAt;
  UPDATE movedBots SET record = json_remove(record, '$.routines') WHERE json_valid(record);
`;

interface AgentRow {
  row: number;
  accountId: string;
  platform: string;
  owner: string;
  agentId: string;
  botId: string;
  name: string | null;
  botName: string;
  instructions: string | null;
  isHidden: number | null;
}

/** The bots that repeated imports have created from one agent. */
interface Doubles {
  files: Set<string>;
  rows: AgentRow[];
}

/** Agents without a usable name were numbered. */
const isNumbered = (key: string) => /^(?:grok-bot|agent)-\d+$/.test(key);
const isGenerated = (key: string) => /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/.test(key);

/** A renamed bot is found by the key of its agent, which was made from the name. */
function nameOf({ name, agentId, botName }: AgentRow): string {
  const key = agentId.replace(/-main$/, '');
  const isKept = isNumbered(key) || key.replace(/-\d+$/, '') === slugify(botName);
  return name ?? (isKept || isGenerated(key) ? botName : key);
}

function haveSameContent(db: Database, one: AgentRow, other: AgentRow): boolean {
  if (one.instructions && one.instructions === other.instructions) return true;
  const sql = `SELECT 1 FROM importedParts AS one JOIN importedParts AS other USING (kind, version)
    WHERE one.botId = ? AND other.botId = ? AND kind = 'memory' AND version <> ''`;
  return db.first(sql, one.botId, other.botId) !== undefined;
}

/** Of the bots that were created several times, the one that was used last is known from now on. */
function findUsedLast(db: Database, rows: AgentRow[]): AgentRow | undefined {
  const active = rows.filter(({ isHidden }) => !isHidden);
  const uses = (active.length > 0 ? active : rows).map((row) => {
    const sql = `SELECT IFNULL(MAX(lastAt), 0) AS at FROM threads
      WHERE botId = ? AND json_valid(record) AND record ->> '$.importedFrom' IS NULL`;
    return { row, at: db.first<{ at: number }>(sql, row.botId)?.at ?? 0 };
  });
  return uses.reduce((last, one) => (one.at > last.at ? one : last), uses[0] as (typeof uses)[0])
    .row;
}

/**
 * Files that name no account were identified by all of their agents, so another file with one more
 * agent has created all bots again. Two bots of one name in one file are no doubles.
 */
function joinDoubles(db: Database): void {
  const agents = new Map<string, Doubles[]>();
  const rows = db.all<AgentRow>(
    `SELECT importedAgents.rowid AS row, importedAgents.*, bots.record ->> '$.name' AS botName,
        bots.record ->> '$.instructions' AS instructions, bots.record ->> '$.hidden' AS isHidden
      FROM importedAgents JOIN bots ON bots.id = botId AND json_valid(bots.record)
      ORDER BY importedAgents.rowid`,
  );
  for (const row of rows) {
    const { accountId, platform, owner, agentId, botId } = row;
    const name = nameOf(row);
    db.run('UPDATE importedAgents SET name = ? WHERE rowid = ?', name, row.row);
    const file = owner === botId ? '' : owner;
    if (file && !file.startsWith('mig_')) continue;
    const key = JSON.stringify([accountId, platform, isGenerated(agentId) ? agentId : name]);
    const known = agents.get(key) ?? [];
    agents.set(key, known);
    const free = known.filter(({ files }) => !files.has(file));
    // Anybody may have written a team file, and many bots are called "Researcher".
    const isCertain = platform !== 'custom_other' || isGenerated(agentId);
    const doubles =
      free.find((one) => one.rows.some((other) => haveSameContent(db, row, other))) ??
      (isCertain ? free[0] : undefined);
    if (doubles) {
      doubles.files.add(file);
      doubles.rows.push(row);
    } else known.push({ files: new Set([file]), rows: [row] });
  }
  for (const { rows } of [...agents.values()].flat()) {
    const kept = findUsedLast(db, rows);
    for (const { row } of rows) {
      if (row !== kept?.row) db.run('DELETE FROM importedAgents WHERE rowid = ?', row);
    }
    const sql = 'UPDATE OR REPLACE importedAgents SET owner = botId WHERE rowid = ?';
    if (kept) db.run(sql, kept.row);
  }
}

interface Note {
  botId: string;
  kind: string;
  name: string;
  version: string;
  item: string;
  content: string;
}

const addNote = (db: Database, { botId, kind, name, version, item, content }: Note) =>
  db.run(
    'INSERT INTO importedParts VALUES (?, ?, ?, ?, ?, ?)',
    ...[botId, kind, name, version, item, content],
  );

/** The pieces of a long document follow each other, each with its number. */
const nameOfPiece = (file: string, piece: number) => (piece > 1 ? `${file}\n${piece}` : file);

/** Only the documents of projects have names that begin with "claude", but not with the file. */
function isDocument(item: string, file: string): boolean {
  const slug = slugify(file.replace(/\.[^.]*$/, ''));
  const isFile = slug === '' || (!item.startsWith(slug) && item.includes(slug.slice(0, 20)));
  return item.startsWith('claude-') && isFile;
}

type SkillRow = Pick<Note, 'botId' | 'item'> & { text: string };

/** The end of the front matter that imported skills begin with. */
const HEAD_END = '\n---\n\n';

/** Reads from a skill what it was in its export. `name` is what its import has noted. */
function readSkill({ botId, item, text }: SkillRow, name: string | undefined): Note {
  const [, , line = ''] = text.split('\n', 3);
  const description = line.slice('description: "'.length, -1).replace(/\\(["\\])/g, '$1');
  const [mark = '', piece = 1] = / \((\d+)\/\d+\)$/.exec(description) ?? [];
  const file = description.slice(0, description.length - mark.length);
  const body = text.slice(text.indexOf(HEAD_END) + HEAD_END.length, -1);
  const note = { botId, version: hashOf(body), item, content: hashOf(text) };
  const place = name ?? file;
  if (isDocument(item, place))
    return { ...note, kind: 'document', name: nameOfPiece(place, Number(piece)) };
  // The number at the end may have been added here, so the name is not certain.
  const known = name === undefined ? item.replace(/^.*-\d+$/, '') : slugify(name) || name;
  return { ...note, kind: 'skill', name: known };
}

const BATCH_SIZE = 500;

/** Gives each skill that is here its note, and each piece of a document one of its own. */
function noteSkills(db: Database): void {
  const noted = db.all<Note>("SELECT * FROM importedParts WHERE kind = 'skill' ORDER BY rowid");
  db.run("DELETE FROM importedParts WHERE kind = 'skill'");
  const names = new Map(noted.map(({ botId, item, name }) => [`${botId} ${item}`, name]));
  const present = new Set<string>();
  for (const range of listRowRanges(db, 'skills', BATCH_SIZE)) {
    const skills = db.all<SkillRow>(
      `SELECT botId, name AS item, text FROM skills WHERE rowid BETWEEN ? AND ?
        AND source IN ('claude', 'chatgpt', 'grok-bot', 'muse', 'tolva')
        AND botId IN (SELECT botId FROM importedAgents)`,
      ...range,
    );
    for (const skill of skills) {
      const id = `${skill.botId} ${skill.item}`;
      present.add(id);
      addNote(db, readSkill(skill, names.get(id)));
    }
  }
  const documents = new Set(
    noted.flatMap(({ botId, name, item }) => (isDocument(item, name) ? `${botId} ${name}` : [])),
  );
  const pieces = new Map<string, number>();
  for (const note of noted) {
    const { botId, name, item } = note;
    const place = `${botId} ${name}`;
    const piece = (pieces.get(place) ?? 0) + 1;
    if (item) pieces.set(place, piece);
    if (item && present.has(`${botId} ${item}`)) continue;
    const kind = documents.has(place) ? 'document' : 'skill';
    const isPiece = kind === 'document' && item !== '';
    const known = isPiece ? nameOfPiece(name, piece) : name;
    addNote(db, { ...note, kind, name: kind === 'skill' ? slugify(name) || name : known });
  }
}

/** Routines without a schedule are lines of notes. */
function noteRoutines(db: Database): void {
  const isNoted = "SELECT item FROM importedParts WHERE kind = 'routine'";
  db.exec(`
    -- Of several routines with one name, the later ones had a number.
    UPDATE importedParts SET name = routines.name FROM routines
      WHERE kind = 'routine' AND routines.id = item
        AND importedParts.name GLOB '* [0-9]*' AND instr(importedParts.name, routines.name || ' ') = 1;
    INSERT INTO importedParts SELECT botId, 'routine', name, '', id, '' FROM routines
      WHERE botId IN (SELECT botId FROM importedAgents) AND id NOT IN (${isNoted})
      ORDER BY rowid;
  `);
  const noted = new Set(db.all<{ item: string }>(isNoted).map(({ item }) => item));
  const notes = db.all<{ botId: string; text: string }>(
    `SELECT botId, text FROM notes WHERE path LIKE 'memory/routines-from-%'
      AND botId IN (SELECT botId FROM importedAgents)`,
  );
  for (const { botId, text } of notes) {
    for (const line of text.split('\n')) {
      const [, name] = /^- \*\*(.*?)\*\*/.exec(line) ?? [];
      const item = hashOf(line);
      if (name === undefined || noted.has(item)) continue;
      addNote(db, { botId, kind: 'routine', name, version: '', item, content: '' });
    }
  }
}

/**
 * Notes once what earlier versions have imported. They took no notes, or others, and each import
 * had to guess what was there.
 */
export function noteEarlierImports(db: Database): void {
  joinDoubles(db);
  noteSkills(db);
  noteRoutines(db);
}
