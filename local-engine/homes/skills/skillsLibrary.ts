import { notFound, Refusal } from '../../base/http/refusal';
import { languageOf } from '../../base/words/language';
import type { Workspace } from '../../context';
import { findBot } from '../bots/bots';
import { hasFeature } from '../settings/storedConfig';
import { describeSkill } from './skillText';

/** The skills that come with the engine: `./<language>/<name>.md`. */
const files = import.meta.glob<string>('./*/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/** Every bot has them, without being given them. */
const forEveryBot = ['tolva-help'];

export interface LibrarySkill {
  name: string;
  description: string;
  text: string;
  enabled: boolean;
  everyBot: boolean;
}

const namesIn = (w: Workspace, sql: string, id: string): Set<string> =>
  new Set(w.db.all<{ name: string }>(sql, id).map(({ name }) => name));

/** The shared skills in the language of the page; none while the library is switched off. */
export function listLibrary(w: Workspace): LibrarySkill[] {
  if (!hasFeature(w, 'skillsLibrary')) return [];
  const folder = `./${languageOf(w)}/`;
  const off = namesIn(w, 'SELECT name FROM librarySkillsOff WHERE accountId = ?', w.accountId);
  return Object.entries(files)
    .filter(([path]) => path.startsWith(folder))
    .map(([path, text]) => {
      const name = path.slice(folder.length, -'.md'.length);
      return {
        name,
        description: describeSkill(name, text),
        text,
        enabled: !off.has(name),
        everyBot: forEveryBot.includes(name),
      };
    });
}

/** The same for a caller who must be told when there is no library. */
export function openLibrary(w: Workspace): LibrarySkill[] {
  if (hasFeature(w, 'skillsLibrary')) return listLibrary(w);
  throw new Refusal(404, 'skills_library_off', 'The shared skills library is switched off.');
}

export function findLibrarySkill(w: Workspace, name: string): LibrarySkill {
  const skill = openLibrary(w).find((one) => one.name === name);
  if (!skill) throw notFound('skill');
  return skill;
}

export function switchLibrarySkill(w: Workspace, name: string, isEnabled: boolean): void {
  const sql = isEnabled
    ? 'DELETE FROM librarySkillsOff WHERE accountId = ? AND name = ?'
    : 'INSERT OR IGNORE INTO librarySkillsOff (accountId, name) VALUES (?, ?)';
  w.db.run(sql, w.accountId, findLibrarySkill(w, name).name);
}

/** What a bot was given of the library, as far as it is still there. */
export function listGiven(w: Workspace, botId: string): string[] {
  const given = namesIn(w, 'SELECT name FROM givenSkills WHERE botId = ?', findBot(w, botId).id);
  return listLibrary(w)
    .map(({ name }) => name)
    .filter((name) => given.has(name));
}

/** Replaces everything that a bot was given of the library. */
export function giveSkills(w: Workspace, botId: string, names: string[]): string[] {
  const known = new Set(openLibrary(w).map(({ name }) => name));
  w.db.transaction(() => {
    w.db.run('DELETE FROM givenSkills WHERE botId = ?', findBot(w, botId).id);
    for (const name of new Set(names.filter((one) => known.has(one)))) {
      w.db.run('INSERT INTO givenSkills (botId, name) VALUES (?, ?)', botId, name);
    }
  });
  return listGiven(w, botId);
}
