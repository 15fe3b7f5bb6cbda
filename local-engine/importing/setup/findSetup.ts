import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { slugify } from '../../../src/engine/migration/text';
import { asFields, type Fields, isRecord } from '../../base/http/input';
import { readFrontMatter } from '../../workspaces/skills/skillText';

/** Returns the path of an app's settings on macOS, Windows and Linux. */
const inAppData = (path: string) => [
  `Library/Application Support/${path}`,
  `AppData/Roaming/${path}`,
  `.config/${path}`,
];

/** Other assistants, with the paths of their skills and server settings in the home folder. */
const assistants: { name: string; skills?: string; servers?: string[] }[] = [
  { name: 'Claude Code', skills: '.claude/skills', servers: ['.claude.json'] },
  { name: 'Claude', servers: inAppData('Claude/claude_desktop_config.json') },
  { name: 'Codex', skills: '.codex/skills' },
  { name: 'Cursor', skills: '.cursor/skills', servers: ['.cursor/mcp.json'] },
  { name: 'Gemini CLI', skills: '.gemini/skills', servers: ['.gemini/settings.json'] },
  { name: 'VS Code', servers: inAppData('Code/User/mcp.json') },
  { name: 'Windsurf', servers: ['.codeium/windsurf/mcp_config.json'] },
];

const MAX_SKILL_SIZE = 256 * 1024;
const MAX_SETTINGS_SIZE = 64 * 1024 * 1024;

export interface FoundSkill {
  name: string;
  /** The assistant that has the skill. */
  source: string;
  text: string;
  /** The number of files beside `SKILL.md`. They are not imported. */
  otherFiles: number;
}

export interface FoundServer {
  name: string;
  source: string;
  /** The settings in the form that the API for new servers expects. */
  fields: Fields;
}

async function readText(path: string, largest: number): Promise<string> {
  try {
    const facts = await stat(path);
    return facts.isFile() && facts.size <= largest ? await readFile(path, 'utf8') : '';
  } catch {
    return '';
  }
}

async function skillsIn(folder: string, source: string): Promise<FoundSkill[]> {
  const names = await readdir(folder).catch(() => []);
  const found = await Promise.all(
    names.sort().map(async (name): Promise<FoundSkill[]> => {
      const text = await readText(join(folder, name, 'SKILL.md'), MAX_SKILL_SIZE);
      if (!text.trim()) return [];
      const files = await readdir(join(folder, name));
      const title = readFrontMatter(text, 'name') || name;
      return [{ name: title.slice(0, 120), source, text, otherFiles: files.length - 1 }];
    }),
  );
  return found.flat();
}

async function serversIn(path: string, source: string): Promise<FoundServer[]> {
  let settings: Fields;
  try {
    settings = asFields(JSON.parse(await readText(path, MAX_SETTINGS_SIZE)));
  } catch {
    return [];
  }
  return Object.entries(asFields(settings.mcpServers ?? settings.servers)).flatMap(
    ([title, server]): FoundServer[] => {
      const name = slugify(title, 60).replace(/^(?=\d)/, 'mcp-');
      if (!isRecord(server) || !name) return [];
      const { command, args, env, headers } = server;
      const url = server.url ?? server.serverUrl ?? server.httpUrl;
      const type = server.type === 'sse' ? 'sse' : 'http';
      const fields = command === undefined ? { url, headers, type } : { command, args, env };
      return [{ name, source, fields }];
    },
  );
}

/** If two assistants use the same name, the first one counts. */
const uniqueByName = <Item extends { name: string }>(items: Item[]): Item[] =>
  items.filter(({ name }, at) => items.findIndex((other) => other.name === name) === at);

/** Finds the skills and MCP servers of other assistants in a home folder. */
export async function findSetup(home: string | undefined) {
  if (!home) return { skills: [], servers: [] };
  const skills = assistants.map((one) =>
    one.skills ? skillsIn(join(home, one.skills), one.name) : [],
  );
  const servers = assistants.flatMap((one) =>
    (one.servers ?? []).map((path) => serversIn(join(home, path), one.name)),
  );
  return {
    skills: uniqueByName((await Promise.all(skills)).flat()),
    servers: uniqueByName((await Promise.all(servers)).flat()),
  };
}
