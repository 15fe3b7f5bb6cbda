/*
 * Builds an installable agent package from a migration document and counts the memory cards that
 * were kept or left out. The agents are converted in order, and their skills and routines are
 * added to lists and used-name sets that belong to the whole package. Connections are not rebuilt:
 * they are taken from the package inside the document, and the agents only get the matching keys.
 * Two further helpers read that inner package and lists of keys.
 */
import {
  AGENT_COLOURS,
  type AgentPackage,
  makePackage,
  makeUniqueKey,
  type PackageAgent,
  type PackageRoutine,
  type PackageSkillEntry,
  packageKey,
  skillFileText,
  skillSlug,
} from '../../engine/migration/agentPackage';
import { firstText, type Json, omitEmpty, recordsOf } from '../../engine/migration/fields';
import {
  type ImportPlatform,
  type MigrationAgent,
  type MigrationDocument,
  PLATFORM_LABELS,
} from '../../engine/migration/migrationDocument';
import { passportMemoryMarkdown } from '../../engine/migration/passport';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { isRecord } from '../../engine/records/coerce';

/**
 * Counts skills per agent, before skills without instructions are filtered out.
 */
const MAX_SKILLS = 30;

/**
 * Adds the skills to the shared list and returns their final names, which the agent uses as
 * references. An empty slug falls back to the next number in the package: after three collected
 * skills it is skill-4.
 */
function addSkills(agent: MigrationAgent, entries: PackageSkillEntry[], used: Set<string>) {
  return agent.skills
    .slice(0, MAX_SKILLS)
    .filter(({ instructions }) => instructions.trim())
    .map((skill) => {
      const baseName = skillSlug(skill.name) || `skill-${entries.length + 1}`;
      // If the name is already taken, a shorter slug is used, which leaves room for whatever
      // makeUniqueKey adds to tell the two apart.
      const name = makeUniqueKey(
        used.has(baseName) ? skillSlug(skill.name, 56) || 'skill' : baseName,
        used,
      );
      const description = cutText(collapseText(skill.description || skill.name), 1024);
      const instructions = skillFileText(name, description, skill.instructions.trim());
      entries.push({ name, description, instructions });
      return name;
    });
}

/**
 * Builds the memory notes of an agent from its enabled memory cards, with a `MEMORY.md` that
 * points to them.
 */
function buildSeed(agent: MigrationAgent, platform: ImportPlatform): PackageAgent['seed'] {
  // Expects cards whose enabled flag already includes the choice of the user. Without an enabled
  // card there is no seed at all, so no empty MEMORY.md is created.
  const count = agent.passport.cards.filter(({ enabled }) => enabled).length;
  if (count === 0) return undefined;
  const owner = slugify(agent.source_agent_id, 80) || 'agent';
  // The platform grok_bot and the agent id ada give memory/migration-passport-grok-bot-ada.md.
  // MEMORY.md names this path, so both must use the same value.
  const path = `memory/migration-passport-${platform.replaceAll('_', '-')}-${owner}.md`;
  const overview = [
    `<!-- tolva-passport:${platform}:${agent.source_agent_id} -->`,
    `# Brought over from ${PLATFORM_LABELS[platform]}`,
    '',
    `- Starting memory: ${path} (${count} notes)`,
    '- Full chat history stays in the read-only archive and is not loaded into every reply.',
    '',
  ];
  const notes = passportMemoryMarkdown(agent, platform);
  return { memory: { [path]: notes, 'MEMORY.md': overview.join('\n') } };
}

/** Finds the connections of each agent in the package that the document contains. */
function readPackageConnections(document: MigrationDocument): {
  connections: Json[];
  getKeysFor(agent: MigrationAgent, at: number): string[];
} {
  // The inner package is optional. Without it both lists stay empty, and getKeysFor returns no
  // keys.
  const source = document.openkova_package_v2?.package;
  const connections = isRecord(source) ? recordsOf(source.connections) : [];
  const members = isRecord(source) ? recordsOf(source.agents) : [];
  return {
    connections,
    getKeysFor({ source_agent_id }, at) {
      if (connections.length === 0 || !source_agent_id) return [];
      const same = members.filter(({ key }) => key === source_agent_id);
      // A key that occurs once identifies the member. If several members share it, only the one at
      // the agent's own position is accepted: with equal keys at 0 and 2, the agent at 2 gets the
      // member at 2, and an agent at 1 gets nothing.
      const member = same.length === 1 ? same[0] : same.find((one) => one === members[at]);
      const keys = member?.connections;
      return Array.isArray(keys) ? keys.filter((key) => typeof key === 'string') : [];
    },
  };
}

/**
 * Only routines with a cron schedule go into the package; others are left out. The count of
 * routines from earlier agents continues the fallback numbers, so a count of 2 makes the first
 * fallback routine-3.
 */
function buildRoutines(agent: MigrationAgent, key: string, count: number, used: Set<string>) {
  const scheduled = agent.routines.filter(
    (one) => one.trigger_kind === 'schedule' && one.schedule_cron,
  );
  return scheduled.map((one, index): PackageRoutine => {
    const preferredKey = slugify(`${key}-${one.key}`, 60);
    return {
      key: makeUniqueKey(packageKey(preferredKey, `routine-${count + index + 1}`), used),
      name: cutText(`${agent.name}: ${one.name}`, 80),
      agent: key,
      prompt: one.prompt.slice(0, 20_000),
      runOn: 'kova',
      schedule: {
        type: 'cron',
        expression: one.schedule_cron ?? '',
        timeZone: one.timezone || 'UTC',
      },
      durationMinutes: 30,
      enabledAfterInstall: false,
    };
  });
}

/**
 * Converts the agents of a document to a package that every engine can install. Packages contain
 * no chats.
 */
export function migrationToPackage(
  document: MigrationDocument,
  disabledCards: ReadonlySet<string> = new Set(),
): { saved: number; skipped: number; document: AgentPackage } {
  const { platform } = document.source;
  const label = PLATFORM_LABELS[platform] ?? PLATFORM_LABELS.custom_other;
  const used = { keys: new Set<string>(), skills: new Set<string>(), routines: new Set<string>() };
  const skills: PackageSkillEntry[] = [];
  const routines: PackageRoutine[] = [];
  const packageConnections = readPackageConnections(document);
  const counts = { saved: 0, skipped: 0 };

  const agents = document.agents.map((agent, at): PackageAgent => {
    const preferredKey = agent.key || slugify(agent.name);
    const key = makeUniqueKey(packageKey(preferredKey, `agent-${at + 1}`, 56), used.keys);
    // The cards are copied, so the given document stays unchanged. A card is used only if it was
    // enabled before and is not in disabledCards, which means this set can switch cards off but
    // not on.
    const cards = agent.passport.cards.map((card) => ({
      ...card,
      enabled: card.enabled && !disabledCards.has(card.id),
    }));
    const saved = cards.filter(({ enabled }) => enabled).length;
    counts.saved += saved;
    counts.skipped += cards.length - saved;
    const names = addSkills(agent, skills, used.skills);
    const connections = packageConnections.getKeysFor(agent, at);
    // The current length is read before the new routines are pushed, so it is the number of
    // routines from earlier agents.
    routines.push(...buildRoutines(agent, key, routines.length, used.routines));
    // Empty lists are turned into false, and omitEmpty removes such fields. The seed is built from
    // the copied cards, so its note count agrees with the saved count.
    return {
      key,
      name: cutText(agent.name, 100),
      appearance: { color: AGENT_COLOURS[at % AGENT_COLOURS.length] ?? AGENT_COLOURS[0] },
      ...omitEmpty({
        title: cutText(agent.title ?? '', 200),
        description: cutText(agent.description ?? '', 4000),
        soul: agent.soul?.slice(0, 24_000),
        skills: names.length > 0 && names,
        connections: connections.length > 0 && connections,
        seed: buildSeed({ ...agent, passport: { ...agent.passport, cards } }, platform),
      } as Partial<PackageAgent>),
    };
  });
  const slug = slugify(label);
  // The package id uses the first eight characters after the prefix: mig_1234567890 gives
  // 12345678.
  const number = document.migration_id.replace(/^mig_/, '').slice(0, 8);
  return {
    ...counts,
    document: makePackage({
      id: packageKey(`${slug}-${number}`, `${slug || 'import'}-package`, 64),
      name: `${label} agents`,
      tagline: `Agents brought over from ${label}`,
      summary: 'Brought over with Tolva Migration Hub.',
      source: label,
      agents,
      routines,
      connections: packageConnections.connections,
      skills,
    }),
  };
}

/**
 * Returns null if the document has no package. If the value has no inner package record, the value
 * itself is taken as the package.
 */
export const getPackage = (document: MigrationDocument): Json | null => {
  const value = document.openkova_package_v2;
  if (!value) return null;
  return isRecord(value.package) ? value.package : value;
};

/**
 * Accepts records and plain values side by side: a record with the key mail and the number 7 give
 * mail and "7". Anything that is not a list gives an empty result.
 */
export const readKeys = (list: unknown): string[] =>
  (Array.isArray(list) ? list : []).map((one) =>
    isRecord(one) ? firstText(one, 'key', 'id') : String(one),
  );
