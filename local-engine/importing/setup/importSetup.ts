/*
 * Looks in the home folder for skills and servers of other assistants, and either lists the new
 * ones or adds them to the workspace. Both exported functions run the same search and compare by
 * name: skills with those of the main bot, servers with those of the workspace. The search is
 * awaited before the transaction begins, so that the writes inside it need no waiting. An import
 * sorts the items into added, present and skipped.
 */
import { createRedactionCounter, redactSecretText } from '../../../src/engine/migration/redaction';
import { ApiError } from '../../base/http/apiError';
import { Input } from '../../base/http/input';
import type { Workspace } from '../../context';
import { addServer, listServers } from '../../integrations/connectors/mcpServers';
import { parseSetup } from '../../integrations/connectors/parseSetup';
import { findMainBot } from '../../workspaces/bots/bots';
import { requireBelowLimit } from '../../workspaces/settings/limits';
import { addSkill, listSkills } from '../../workspaces/skills/skills';
import { type FoundServer, type FoundSkill, findSetup } from './findSetup';

interface ImportResult {
  added: string[];
  /** The names of skills or servers that already exist in this workspace. */
  present: string[];
  skipped: string[];
}

/**
 * Runs the redaction only for its count and drops the redacted text. A single hit is enough.
 */
function holdsSecrets(text: string): boolean {
  const counter = createRedactionCounter();
  redactSecretText(text, 'skill', counter);
  return counter.report().total_redacted > 0;
}

/** The main bot gets the skills. They stay switched off until the user has checked them. */
function skillsOfMainBot(w: Workspace) {
  const bot = findMainBot(w);
  const names = bot ? listSkills(w, bot.id).skills.map(({ name }) => name) : [];
  return { botId: bot?.id, known: new Set(names) };
}

function importSkills(w: Workspace, skills: FoundSkill[]) {
  // Without a main bot, no name is known and each skill is skipped.
  const { botId, known } = skillsOfMainBot(w);
  const result: ImportResult = { added: [], present: [], skipped: [] };
  let filesLeftOut = 0;
  for (const { name, text, source, otherFiles } of skills) {
    if (known.has(name)) result.present.push(name);
    else if (!botId || holdsSecrets(text)) {
      result.skipped.push(name);
      // A skipped skill counts itself and its other files, an added one only the other files, as
      // just its text is stored. With two other files that makes 3 or 2.
      filesLeftOut += 1 + otherFiles;
    } else {
      addSkill(w, botId, { name, text, source, isEnabled: false });
      result.added.push(name);
      filesLeftOut += otherFiles;
    }
  }
  return { ...result, filesLeftOut };
}

/** Imported servers are switched off. Their sign-in data is stored in the vault. */
function importServers(w: Workspace, servers: FoundServer[]): ImportResult {
  const known = new Set(listServers(w).map(({ name }) => name));
  const result: ImportResult = { added: [], present: [], skipped: [] };
  for (const { name, fields } of servers) {
    if (known.has(name)) {
      result.present.push(name);
      continue;
    }
    try {
      // Servers added in this run count too: 3 known and 2 added ones are checked as 5.
      requireBelowLimit(w, 'maxMcpServers', known.size + result.added.length);
      addServer(w, name, parseSetup(w, new Input(fields)));
      result.added.push(name);
    } catch (error) {
      // Only an ApiError skips a single server. Other errors leave the loop and the transaction
      // callback.
      if (!(error instanceof ApiError)) throw error;
      result.skipped.push(name);
    }
  }
  return result;
}

/** Returns the skills and servers of other assistants that do not exist here yet. */
export async function detectSetup(w: Workspace) {
  const { skills, servers } = await findSetup(w.settings.homeFolder);
  const { known } = skillsOfMainBot(w);
  const here = new Set(listServers(w).map(({ name }) => name));
  const describe = ({ name, source }: FoundSkill | FoundServer) => ({ name, source });
  return {
    skills: skills.filter(({ name }) => !known.has(name)).map(describe),
    tools: servers.filter(({ name }) => !here.has(name)).map(describe),
  };
}

export async function importSetup(w: Workspace, wants: { skills: boolean; tools: boolean }) {
  const { skills, servers } = await findSetup(w.settings.homeFolder);
  // A kind that is not wanted spreads `false`, so its key is absent from the result.
  return w.db.transaction(() => ({
    ...(wants.skills && { skills: importSkills(w, skills) }),
    ...(wants.tools && { tools: importServers(w, servers) }),
  }));
}
