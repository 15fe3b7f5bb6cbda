/*
 * Offers the Markdown skills that are bundled with the engine, in the workspace's language, and
 * stores two choices about them: which skills an account has switched off and which a bot was
 * given. The tables hold only names, so each result is joined by name with the list from
 * `listLibrarySkills`. Listing gives an empty result while the feature is off, whereas the
 * functions that store a choice go through the `require` variants and throw.
 */
import { ApiError, notFound } from '../../base/http/apiError';
import { languageOf } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { requireBot } from '../bots/bots';
import { hasFeature } from '../settings/storedConfig';
import { describeSkill } from './skillText';

/** The skills that come with the engine: `./<language>/<name>.md`. */
const skillTexts = import.meta.glob<string>('./*/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});

const skillsOfEveryBot = ['tolva-help'];

export interface LibrarySkill {
  name: string;
  description: string;
  text: string;
  enabled: boolean;
  everyBot: boolean;
}

const readNames = (w: Workspace, sql: string, id: string): Set<string> =>
  new Set(w.db.all<{ name: string }>(sql, id).map(({ name }) => name));

/** Returns the shared skills in the language of the page, or none if the library is disabled. */
export function listLibrarySkills(w: Workspace): LibrarySkill[] {
  if (!hasFeature(w, 'skillsLibrary')) return [];
  const folder = `./${languageOf(w)}/`;
  const disabled = readNames(
    w,
    'SELECT name FROM librarySkillsOff WHERE accountId = ?',
    w.accountId,
  );
  return Object.entries(skillTexts)
    .filter(([path]) => path.startsWith(folder))
    .map(([path, text]) => {
      // With the folder `./en/`, the path `./en/tolva-help.md` loses its first 5 and last 3
      // characters, which leaves `tolva-help`.
      const name = path.slice(folder.length, -'.md'.length);
      return {
        name,
        description: describeSkill(name, text),
        text,
        enabled: !disabled.has(name),
        everyBot: skillsOfEveryBot.includes(name),
      };
    });
}

/** Like `listLibrarySkills`, but throws if the library is disabled. */
export function requireLibrarySkills(w: Workspace): LibrarySkill[] {
  if (hasFeature(w, 'skillsLibrary')) return listLibrarySkills(w);
  throw new ApiError(404, 'skills_library_off', 'The shared skills library is switched off.');
}

export function requireLibrarySkill(w: Workspace, name: string): LibrarySkill {
  const skill = requireLibrarySkills(w).find((one) => one.name === name);
  if (!skill) throw notFound('skill');
  return skill;
}

export function setLibrarySkillEnabled(w: Workspace, name: string, isEnabled: boolean): void {
  // A row means "switched off", so a skill without a row is enabled, including one that is added
  // to the library later.
  const sql = isEnabled
    ? 'DELETE FROM librarySkillsOff WHERE accountId = ? AND name = ?'
    : 'INSERT OR IGNORE INTO librarySkillsOff (accountId, name) VALUES (?, ?)';
  // The lookup runs before the statement, so an unknown name throws and nothing is written.
  w.db.run(sql, w.accountId, requireLibrarySkill(w, name).name);
}

/** Returns the names of the library skills that were assigned to a bot and still exist. */
export function listAssignedSkills(w: Workspace, botId: string): string[] {
  const assigned = readNames(
    w,
    'SELECT name FROM givenSkills WHERE botId = ?',
    requireBot(w, botId).id,
  );
  // Filtering the library instead of returning the rows gives the order of the library, not that
  // of the assignment.
  return listLibrarySkills(w)
    .map(({ name }) => name)
    .filter((name) => assigned.has(name));
}

/** Replaces all library skills that were assigned to a bot. */
export function assignSkills(w: Workspace, botId: string, names: string[]): string[] {
  const known = new Set(requireLibrarySkills(w).map(({ name }) => name));
  w.db.transaction(() => {
    w.db.run('DELETE FROM givenSkills WHERE botId = ?', requireBot(w, botId).id);
    // Unknown names are dropped without an error and duplicates are stored once: `['a', 'a', 'x']`
    // with only `a` known stores one row.
    for (const name of new Set(names.filter((one) => known.has(one)))) {
      w.db.run('INSERT INTO givenSkills (botId, name) VALUES (?, ?)', botId, name);
    }
  });
  return listAssignedSkills(w, botId);
}
