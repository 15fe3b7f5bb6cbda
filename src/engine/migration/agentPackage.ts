import { toLatin } from '../../i18n/toLatin';
import type { ImportedSchedule } from './importedSchedule';
import type { ShortenedPart } from './shortenedParts';
import { slugify } from './text';

/** The name of the file format from which an engine can install a team of agents. */
export const PACKAGE_FORMAT = 'openkova.package';
export const BACKUP_FORMAT = 'openkova.backup';

/** The memory file in which a Grok Bot agent describes its event-driven routines. */
export const EVENT_ROUTINES_NOTE = 'memory/grok-bot-event-routines.md';

export const AGENT_COLOURS = [
  'green',
  'blue',
  'red',
  'orange',
  'purple',
  'cyan',
  'pink',
  'yellow',
  'teal',
  'coral',
] as const;

export interface PackageAgent {
  key: string;
  name: string;
  title?: string;
  description?: string;
  soul?: string;
  appearance: { color: string };
  skills?: string[];
  connections?: string[];
  /** Markdown texts by their paths. */
  seed?: { memory: Record<string, string> };
  /** The texts of the agent that the package has only in part. */
  shortened?: ShortenedPart[];
  /** The agent that this one was imported from. The engine uses it to avoid duplicate bots. */
  moved_from?: { migration_id: string; source_agent_id: string };
}

export interface PackageRoutine {
  key: string;
  name: string;
  agent: string;
  prompt: string;
  runOn: 'kova';
  schedule: ImportedSchedule;
  durationMinutes: 30;
  enabledAfterInstall: false;
}

export interface PackageConnection {
  key: string;
  label: string;
  reason: string;
  mcp: { transport: 'sse' | 'http'; url: string; valueNames: string[] };
}

export interface PackageSkillEntry {
  name: string;
  description: string;
  instructions: string;
}

interface PackageContent {
  id: string;
  name: string;
  tagline: string;
  summary: string;
  /** The assistant that the agents come from. */
  source: string;
  agents: PackageAgent[];
  routines: PackageRoutine[];
  connections: unknown[];
  skills: PackageSkillEntry[];
}

export function makePackage(content: PackageContent) {
  const { id, name, tagline, summary, source, agents, routines, connections, skills } = content;
  return {
    format: PACKAGE_FORMAT,
    version: 2 as const,
    package: {
      id,
      release: '1.0.0',
      name,
      tagline,
      summary,
      category: 'Imported',
      author: { name: source },
      license: 'See source',
      outcomes: ['Runs in Tolva with your own engine and apps.'],
      setupMinutes: 5,
      requirements: { apps: [], capabilities: [] },
      team: { name: source },
      agents,
      ...(routines.length > 0 && { routines }),
      ...(connections.length > 0 && { connections }),
      ...(skills.length > 0 && { skills: { version: 1, entries: skills } }),
    },
  };
}
export type AgentPackage = ReturnType<typeof makePackage>;

export const packageKey = (text: string, fallback: string, maxLength = 60): string =>
  slugify(text, maxLength) || slugify(fallback, maxLength) || 'item';

/** Returns the key, with a number appended if it is already in use. */
export function makeUniqueKey(key: string, used: Set<string>): string {
  let uniqueKey = key;
  for (let number = 2; used.has(uniqueKey); number++) uniqueKey = `${key}-${number}`;
  used.add(uniqueKey);
  return uniqueKey;
}

export const uniqueSlug = (
  text: string,
  used: Set<string>,
  fallback: string,
  maxLength = 64,
): string => makeUniqueKey(slugify(text, maxLength - 3) || fallback, used);

/** Returns the name of a skill in Latin letters, also if it is Russian. */
export const skillSlug = (name: string, maxLength = 60): string =>
  slugify(toLatin(name.toLowerCase()), maxLength);

export const skillFileText = (name: string, description: string, instructions: string): string =>
  `---\nname: ${name}\ndescription: ${JSON.stringify(description)}\n---\n\n${instructions}\n`;
