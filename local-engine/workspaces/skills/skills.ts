import { ApiError, notFound } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { listBots, requireBot } from '../bots/bots';
import { hasFeature } from '../settings/storedConfig';
import { listAssignedSkills, listLibrarySkills } from './skillsLibrary';
import { describeSkill } from './skillText';

interface SkillRow {
  name: string;
  text: string;
  source: string | null;
  isEnabled: number;
}

export interface NewSkill {
  name: string;
  text: string;
  /** Where the skill was imported from. */
  source?: string;
  /** True by default. */
  isEnabled?: boolean;
}

const columns = 'name, text, source, isEnabled';

/**
 * In characters. The description of a skill stands at its beginning, and reading the documents of
 * many imported projects would block the engine.
 */
const BEGINNING_LENGTH = 4000;

export function listSkills(w: Workspace, botId: string) {
  const describe = ({ name, text, source, isEnabled }: SkillRow) => ({
    name,
    description: describeSkill(name, text),
    enabled: isEnabled === 1,
    ...(source && { source }),
  });
  const skills = w.db.all<SkillRow>(
    `SELECT name, substr(text, 1, ${BEGINNING_LENGTH}) AS text, source, isEnabled FROM skills
      WHERE botId = ? ORDER BY name`,
    requireBot(w, botId).id,
  );
  return { skills: skills.map(describe) };
}

export function findSkill(w: Workspace, botId: string, name: string): SkillRow | undefined {
  const sql = `SELECT ${columns} FROM skills WHERE botId = ? AND name = ?`;
  return w.db.first<SkillRow>(sql, requireBot(w, botId).id, name);
}

export function requireSkill(w: Workspace, botId: string, name: string): SkillRow {
  const row = findSkill(w, botId, name);
  if (!row) throw notFound('skill');
  return row;
}

export function addSkill(w: Workspace, botId: string, skill: NewSkill): void {
  const added = w.db.run(
    `INSERT INTO skills (botId, name, text, source, isEnabled, isStaged)
      VALUES (?, ?, ?, ?, ?, 0) ON CONFLICT DO NOTHING`,
    requireBot(w, botId).id,
    skill.name,
    skill.text,
    skill.source ?? null,
    Number(skill.isEnabled !== false),
  );
  if (added === 0) {
    const text = `The bot has a skill named "${skill.name}" already.`;
    throw new ApiError(400, 'skill_exists', text, skill.source ? 'source' : 'name');
  }
}

export function deleteSkill(w: Workspace, botId: string, name: string): void {
  const sql = 'DELETE FROM skills WHERE botId = ? AND name = ?';
  w.db.run(sql, requireBot(w, botId).id, name);
}

export function setSkillEnabled(
  w: Workspace,
  botId: string,
  name: string,
  isEnabled: boolean,
): void {
  requireSkill(w, botId, name);
  const sql = 'UPDATE skills SET isEnabled = ? WHERE botId = ? AND name = ?';
  w.db.run(sql, Number(isEnabled), botId, name);
}

export interface UsableSkill {
  name: string;
  description: string;
  text: string;
  /** Whether every bot has this shared skill. Absent for the bot's own skills. */
  everyBot?: boolean;
}

/**
 * Returns the bot's own enabled skills, then those of the shared library. An own skill replaces a
 * shared one of the same name.
 */
export function listUsableSkills(w: Workspace, botId: string): UsableSkill[] {
  if (!hasFeature(w, 'skillBurger')) return [];
  const sql = `SELECT ${columns} FROM skills WHERE botId = ? AND isEnabled = 1 ORDER BY name`;
  const own = w.db.all<SkillRow>(sql, requireBot(w, botId).id).map(({ name, text }) => ({
    name,
    text,
    description: describeSkill(name, text),
  }));
  const ownNames = new Set(own.map(({ name }) => name));
  const assigned = new Set(listAssignedSkills(w, botId));
  const shared = listLibrarySkills(w).filter(
    ({ name, enabled, everyBot }) =>
      enabled && (everyBot || assigned.has(name)) && !ownNames.has(name),
  );
  return [...own, ...shared];
}

/**
 * Returns the skills of all bots, including disabled ones. A skill that every bot has is listed
 * once, without a `botId`.
 */
export function listAllSkills(w: Workspace) {
  const skills = listBots(w)
    .filter(({ settings }) => !settings.hidden)
    .flatMap(({ id: botId }) => [
      ...listUsableSkills(w, botId).map(({ name, description, everyBot }) => ({
        ...(!everyBot && { botId }),
        name,
        summary: description,
        // An edit is stored with the bot, so imported skills can be changed too.
        canChange: everyBot === undefined,
      })),
      ...listSkills(w, botId)
        .skills.filter(({ enabled }) => !enabled)
        .map(({ name, description }) => ({
          botId,
          name,
          summary: description,
          canChange: true,
          isOff: true,
        })),
    ]);
  return [...new Map(skills.map((skill) => [`${skill.botId} ${skill.name}`, skill])).values()];
}
