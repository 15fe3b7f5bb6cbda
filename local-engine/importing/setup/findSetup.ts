import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { slugify } from '../../../src/engine/migration/text';
import { asFields, type Fields, isRecord } from '../../base/http/input';
import { readHead } from '../../homes/skills/skillText';

/** Where an app keeps its settings on each system. */
const inAppData = (path: string) => [
  `Library/Application Support/${path}`,
  `AppData/Roaming/${path}`,
  `.config/${path}`,
];

/** Other assistants, with the places in the home folder where they keep what they work with. */
const programs: { name: string; skills?: string; servers?: string[] }[] = [
  { name: 'Claude Code', skills: '.claude/skills', servers: ['.claude.json'] },
  { name: 'Claude', servers: inAppData('Claude/claude_desktop_config.json') },
  { name: 'Codex', skills: '.codex/skills' },
  { name: 'Cursor', skills: '.cursor/skills', servers: ['.cursor/mcp.json'] },
  { name: 'Gemini CLI', skills: '.gemini/skills', servers: ['.gemini/settings.json'] },
  { name: 'VS Code', servers: inAppData('Code/User/mcp.json') },
  { name: 'Windsurf', servers: ['.codeium/windsurf/mcp_config.json'] },
];

const LARGEST_SKILL = 256 * 1024;
const LARGEST_SETTINGS = 64 * 1024 * 1024;

export interface FoundSkill {
  name: string;
  /** The program that has it. */
  source: string;
  text: string;
  /** How many files lie beside its text. */
  otherFiles: number;
}

export interface FoundServer {
  name: string;
  source: string;
  /** As somebody would fill them in by hand. */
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
      const text = await readText(join(folder, name, 'SKILL.md'), LARGEST_SKILL);
      if (!text.trim()) return [];
      const files = await readdir(join(folder, name));
      const title = readHead(text, 'name') || name;
      return [{ name: title.slice(0, 120), source, text, otherFiles: files.length - 1 }];
    }),
  );
  return found.flat();
}

async function serversIn(path: string, source: string): Promise<FoundServer[]> {
  let settings: Fields;
  try {
    settings = asFields(JSON.parse(await readText(path, LARGEST_SETTINGS)));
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

/** What two programs have under the same name is taken from the first. */
const onceEach = <Item extends { name: string }>(items: Item[]): Item[] =>
  items.filter(({ name }, at) => items.findIndex((other) => other.name === name) === at);

/** Skills and MCP servers of other assistants whose user has this home folder. */
export async function findSetup(home: string | undefined) {
  if (!home) return { skills: [], servers: [] };
  const skills = programs.map((one) =>
    one.skills ? skillsIn(join(home, one.skills), one.name) : [],
  );
  const servers = programs.flatMap((one) =>
    (one.servers ?? []).map((path) => serversIn(join(home, path), one.name)),
  );
  return {
    skills: onceEach((await Promise.all(skills)).flat()),
    servers: onceEach((await Promise.all(servers)).flat()),
  };
}
