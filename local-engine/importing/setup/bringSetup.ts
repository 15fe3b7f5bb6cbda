/*
 * Copies skills and MCP servers that other assistants keep in the home folder into the workspace.
 * `lookForSetup` only reports what is missing, while `bringSetup` searches the folder again and
 * adds the chosen kinds in one transaction. Both compare by name alone, so an entry with a known
 * name is never updated.
 */
import { createRedactionCounter, redactSecretText } from '../../../src/engine/migration/redaction';
import { Input } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { findMainBot } from '../../homes/bots/bots';
import { needRoomFor } from '../../homes/settings/limits';
import { addSkill, listSkills } from '../../homes/skills/skills';
import { addServer, listServers } from '../../reach/connectors/servers';
import { readSetup } from '../../reach/connectors/setupInput';
import { type FoundServer, type FoundSkill, findSetup } from './findSetup';

interface Brought {
  added: string[];
  /** Known by their names. */
  present: string[];
  skipped: string[];
}

/**
 * The redacted text is thrown away; only the counter matters. One hit is enough to keep a skill
 * out.
 */
function holdsSecrets(text: string): boolean {
  const counter = createRedactionCounter();
  redactSecretText(text, 'skill', counter);
  return counter.report().total_redacted > 0;
}

/** The main bot learns the skills. They wait until the user has looked at them. */
function skillsOfMainBot(w: Workspace) {
  // Without a main bot no name counts as known, and `bringSkills` then skips every skill.
  const bot = findMainBot(w);
  const names = bot ? listSkills(w, bot.id).skills.map(({ name }) => name) : [];
  return { botId: bot?.id, known: new Set(names) };
}

function bringSkills(w: Workspace, skills: FoundSkill[]) {
  // `known` is not extended while skills are added, which is enough because `findSetup` returns
  // each name once.
  const { botId, known } = skillsOfMainBot(w);
  const brought: Brought = { added: [], present: [], skipped: [] };
  let filesLeftOut = 0;
  for (const { name, text, source, otherFiles } of skills) {
    if (known.has(name)) brought.present.push(name);
    else if (!botId || holdsSecrets(text)) {
      brought.skipped.push(name);
      // A skipped skill also leaves its `SKILL.md` behind, hence the 1: with two other files it
      // adds 3, while an added skill adds only 2.
      filesLeftOut += 1 + otherFiles;
    } else {
      addSkill(w, botId, { name, text, source, isEnabled: false });
      brought.added.push(name);
      filesLeftOut += otherFiles;
    }
  }
  return { ...brought, filesLeftOut };
}

/** Servers come switched off; what they need to sign in lies in the safe. */
function bringServers(w: Workspace, servers: FoundServer[]): Brought {
  const known = new Set(listServers(w).map(({ name }) => name));
  const brought: Brought = { added: [], present: [], skipped: [] };
  for (const { name, fields } of servers) {
    if (known.has(name)) {
      brought.present.push(name);
      continue;
    }
    try {
      // `known` is read before the loop, so servers added since are counted on top: 3 known and 1
      // added make 4.
      needRoomFor(w, 'maxMcpServers', known.size + brought.added.length);
      addServer(w, name, readSetup(w, new Input(fields)));
      brought.added.push(name);
    } catch (error) {
      // A refusal costs only this server. Any other error leaves the loop and undoes the whole
      // transaction of `bringSetup`.
      if (!(error instanceof Refusal)) throw error;
      brought.skipped.push(name);
    }
  }
  return brought;
}

/** What of it is not here yet. */
export async function lookForSetup(w: Workspace) {
  const { skills, servers } = await findSetup(w.settings.homeFolder);
  const { known } = skillsOfMainBot(w);
  const here = new Set(listServers(w).map(({ name }) => name));
  // Passes on name and source only, so skill texts and server settings stay out of the answer.
  const describe = ({ name, source }: FoundSkill | FoundServer) => ({ name, source });
  return {
    skills: skills.filter(({ name }) => !known.has(name)).map(describe),
    tools: servers.filter(({ name }) => !here.has(name)).map(describe),
  };
}

export async function bringSetup(w: Workspace, wants: { skills: boolean; tools: boolean }) {
  // The files are read before the transaction, whose callback runs without waiting.
  const { skills, servers } = await findSetup(w.settings.homeFolder);
  return w.db.transaction(() => ({
    ...(wants.skills && { skills: bringSkills(w, skills) }),
    ...(wants.tools && { tools: bringServers(w, servers) }),
  }));
}
