import { notFound, Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findBot, listBots } from '../bots/bots';
import { hasFeature } from '../settings/storedConfig';
import { listGiven, listLibrary } from './skillsLibrary';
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
  /** Where it came from, when nobody typed it. */
  source?: string;
  /** Unless it says otherwise, a skill works from the start. */
  isEnabled?: boolean;
}

const columns = 'name, text, source, isEnabled';

const readSkills = (w: Workspace, botId: string): SkillRow[] =>
  w.db.all<SkillRow>(
    `SELECT ${columns} FROM skills WHERE botId = ? ORDER BY name`,
    findBot(w, botId).id,
  );

export function listSkills(w: Workspace, botId: string) {
  const describe = ({ name, text, source, isEnabled }: SkillRow) => ({
    name,
    description: describeSkill(name, text),
    enabled: isEnabled === 1,
    ...(source && { source }),
  });
  return { skills: readSkills(w, botId).map(describe) };
}

export function findSkill(w: Workspace, botId: string, name: string): SkillRow {
  const sql = `SELECT ${columns} FROM skills WHERE botId = ? AND name = ?`;
  const row = w.db.first<SkillRow>(sql, findBot(w, botId).id, name);
  if (!row) throw notFound('skill');
  return row;
}

export function addSkill(w: Workspace, botId: string, skill: NewSkill): void {
  const added = w.db.run(
    `INSERT INTO skills (botId, name, text, source, isEnabled, isStaged)
      VALUES (?, ?, ?, ?, ?, 0) ON CONFLICT DO NOTHING`,
    findBot(w, botId).id,
    skill.name,
    skill.text,
    skill.source ?? null,
    Number(skill.isEnabled !== false),
  );
  if (added === 0) {
    const text = `The bot has a skill named "${skill.name}" already.`;
    throw new Refusal(400, 'skill_exists', text, skill.source ? 'source' : 'name');
  }
}

export function switchSkill(w: Workspace, botId: string, name: string, isEnabled: boolean): void {
  findSkill(w, botId, name);
  const sql = 'UPDATE skills SET isEnabled = ? WHERE botId = ? AND name = ?';
  w.db.run(sql, Number(isEnabled), botId, name);
}

export interface UsableSkill {
  name: string;
  description: string;
  text: string;
  /** Absent for a skill of the bot's own. */
  everyBot?: boolean;
}

/** What a bot has learned and may use now: skills of its own, then those of the shared library. */
export function listUsableSkills(w: Workspace, botId: string): UsableSkill[] {
  if (!hasFeature(w, 'skillBurger')) return [];
  const own = readSkills(w, botId)
    .filter(({ isEnabled }) => isEnabled)
    .map(({ name, text }) => ({ name, text, description: describeSkill(name, text) }));
  const ownNames = new Set(own.map(({ name }) => name));
  const given = new Set(listGiven(w, botId));
  const shared = listLibrary(w).filter(
    ({ name, enabled, everyBot }) =>
      enabled && (everyBot || given.has(name)) && !ownNames.has(name),
  );
  return [...own, ...shared];
}

/** What the bots of the workspace have learned, also what is switched off: each skill with the bot that
 * has it, and without one where all of them do. */
export function listAllSkills(w: Workspace) {
  const skills = listBots(w)
    .filter(({ settings }) => !settings.hidden)
    .flatMap(({ id: botId }) => [
      ...listUsableSkills(w, botId).map(({ name, description, everyBot }) => ({
        ...(!everyBot && { botId }),
        name,
        summary: description,
        // An edit becomes a version of its own, so even what came from elsewhere can be changed.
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
