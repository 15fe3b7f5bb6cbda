/*
 * Keeps the skills of bots as rows of one table and turns them into the short forms that lists
 * show. The functions for a single bot pass its id through `findBot` first. A skill is added
 * either switched on or staged, and a staged one stays off because `switchSkill` refuses to touch
 * it. Summaries are derived from the text on each read and are not stored.
 */
import type { Workspace } from '../context';
import { notFound, Refusal } from '../http/refusal';
import { findBot } from './bots';

interface SkillRow {
  name: string;
  text: string;
  source: string | null;
  isEnabled: number;
  isStaged: number;
}

export interface NewSkill {
  name: string;
  text: string;
  /** Where it came from, when nobody typed it. */
  source?: string;
  /** It waits until somebody has looked through it. */
  isStaged?: boolean;
}

/** The line that introduces a skill: the one its head names, else the first sentence. */
function describeSkill(text: string): string {
  // The key may stand at the start of any line and in any case, so "Description: Cuts roses" gives
  // "Cuts roses" even outside a head.
  const named = /^description:\s*(.+)$/im.exec(text)?.[1];
  // The head is removed only if it opens at the very first character and is closed by its own
  // line. Otherwise its lines count as text.
  const body = text.replace(/^---\n[\s\S]*?\n---\n/, '');
  const first = body.split('\n').find((line) => line.trim() !== '' && !line.startsWith('#'));
  // A text of nothing but headings and blank lines gives an empty string.
  return (named ?? first ?? '').trim().slice(0, 240);
}

const columns = 'name, text, source, isEnabled, isStaged';

export function listSkills(w: Workspace, botId: string) {
  const rows = w.db.all<SkillRow>(
    `SELECT ${columns} FROM skills WHERE botId = ? ORDER BY name`,
    findBot(w, botId).id,
  );
  // `source` and `warnings` are left out as keys when they do not apply, and are not sent as null.
  const describe = ({ name, text, source, isEnabled, isStaged }: SkillRow) => ({
    name,
    description: describeSkill(text),
    enabled: isEnabled === 1,
    ...(source && { source }),
    ...(isStaged === 1 && { warnings: ['Nobody has looked through this skill yet.'] }),
  });
  return {
    skills: rows.filter((row) => !row.isStaged).map(describe),
    staged: rows.filter((row) => row.isStaged).map(describe),
  };
}

export function findSkill(w: Workspace, botId: string, name: string): SkillRow {
  const sql = `SELECT ${columns} FROM skills WHERE botId = ? AND name = ?`;
  const row = w.db.first<SkillRow>(sql, findBot(w, botId).id, name);
  if (!row) throw notFound('skill');
  return row;
}

/**
 * The two flags are stored as opposites: without `isStaged` the row gets 1 and 0, with it 0 and 1.
 */
export function addSkill(w: Workspace, botId: string, skill: NewSkill): void {
  const added = w.db.run(
    `INSERT INTO skills (botId, name, text, source, isEnabled, isStaged)
      VALUES (?, ?, ?, ?, ?, ?) ON CONFLICT DO NOTHING`,
    findBot(w, botId).id,
    skill.name,
    skill.text,
    skill.source ?? null,
    Number(!skill.isStaged),
    Number(skill.isStaged === true),
  );
  // Zero means that the insert met an existing row and left it as it was. The refusal points at
  // the field that the caller filled in.
  if (added === 0) {
    const text = `The bot has a skill named "${skill.name}" already.`;
    throw new Refusal(400, 'skill_exists', text, skill.source ? 'source' : 'name');
  }
}

export function switchSkill(w: Workspace, botId: string, name: string, isEnabled: boolean): void {
  if (findSkill(w, botId, name).isStaged) {
    throw new Refusal(409, 'skill_staged', 'This skill must be looked through first.');
  }
  const sql = 'UPDATE skills SET isEnabled = ? WHERE botId = ? AND name = ?';
  w.db.run(sql, Number(isEnabled), botId, name);
}

/** All skills of the workspace, each with the bot that has it. */
export const listAllSkills = (w: Workspace) =>
  w.db
    .all<SkillRow & { botId: string }>(
      `SELECT botId, ${columns} FROM skills
        WHERE botId IN (SELECT id FROM bots WHERE accountId = ?) AND isStaged = 0 ORDER BY name`,
      w.accountId,
    )
    .map(({ botId, name, text, source }) => ({
      botId,
      name,
      summary: describeSkill(text),
      // What came from elsewhere is replaced there, and not changed here.
      canChange: source === null,
    }));
