/*
 * Builds an installable package from a reviewed migration document. migrationToPackage goes
 * through the agents once; for each it picks a key, applies the user's card choices and collects
 * skills and routines in lists shared by the whole package. The sets of used keys are shared in
 * the same way, so the order of the agents decides who gets the plain key and who a changed one.
 * Connections are taken over from the package that the document carries. packageOf and keysOf help
 * to read such a package.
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
 * Applies to each agent, not to the package. It is cut before blank skills are removed: of 35
 * skills with 2 blank ones among the first 30, 28 remain.
 */
const MAX_SKILLS = 30;

/**
 * Returns the names for the agent's own list and, as a side effect, adds the full skills to
 * entries.
 */
function skillsOf(agent: MigrationAgent, entries: PackageSkillEntry[], used: Set<string>) {
  return agent.skills
    .slice(0, MAX_SKILLS)
    .filter(({ instructions }) => instructions.trim())
    .map((skill) => {
      const first = slugify(skill.name, 60) || `skill-${entries.length + 1}`;
      // A name that is already taken is cut to 56 characters instead of 60, which leaves four for
      // an ending that makes it unique.
      const name = makeUniqueKey(
        used.has(first) ? slugify(skill.name, 56) || 'skill' : first,
        used,
      );
      const description = cutText(collapseText(skill.description || skill.name), 1024);
      const instructions = skillFileText(name, description, skill.instructions.trim());
      entries.push({ name, description, instructions });
      return name;
    });
}

/** The notes that the user has kept, and a first page that leads to them. */
function seedOf(agent: MigrationAgent, platform: ImportPlatform): PackageAgent['seed'] {
  const count = agent.passport.cards.filter(({ enabled }) => enabled).length;
  // Without a kept note the agent gets no seed at all, rather than a first page that leads to an
  // empty file.
  if (count === 0) return undefined;
  // Uses the id from the source and not the package key, so renaming the agent leaves the path
  // alone. For grok_bot and ada it is memory/migration-passport-grok-bot-ada.md.
  const owner = slugify(agent.source_agent_id, 80) || 'agent';
  const path = `memory/migration-passport-${platform.replaceAll('_', '-')}-${owner}.md`;
  const first = [
    `<!-- tolva-passport:${platform}:${agent.source_agent_id} -->`,
    `# Brought over from ${PLATFORM_LABELS[platform]}`,
    '',
    `- Starting memory: ${path} (${count} notes)`,
    '- Full chat history stays in the read-only archive and is not loaded into every reply.',
    '',
  ];
  const notes = passportMemoryMarkdown(agent, platform);
  return { memory: { [path]: notes, 'MEMORY.md': first.join('\n') } };
}

/** The apps of a package that the document carries stay those of the same agents. */
function connectionsOf(document: MigrationDocument): {
  connections: Json[];
  of(agent: MigrationAgent, at: number): string[];
} {
  const source = document.openkova_package_v2?.package;
  const connections = isRecord(source) ? recordsOf(source.connections) : [];
  const members = isRecord(source) ? recordsOf(source.agents) : [];
  return {
    connections,
    of({ source_agent_id }, at) {
      if (connections.length === 0 || !source_agent_id) return [];
      const same = members.filter(({ key }) => key === source_agent_id);
      // If several members share the key, the position decides: with the same key at 0 and 1, the
      // agent at 1 gets the second member. If none of them stands at that position, the agent gets
      // no connections.
      const member = same.length === 1 ? same[0] : same.find((one) => one === members[at]);
      const keys = member?.connections;
      return Array.isArray(keys) ? keys.filter((key) => typeof key === 'string') : [];
    },
  };
}

function routinesOf(agent: MigrationAgent, key: string, count: number, used: Set<string>) {
  // Routines without a cron time cannot run in a package and are left out. The filter also means
  // that the empty expression below is there just for the type.
  const timed = agent.routines.filter(
    (one) => one.trigger_kind === 'schedule' && one.schedule_cron,
  );
  // count is the number of routines from earlier agents, so fallback keys continue across the
  // package: with 3 before it, the first one here is routine-4. All of them are installed switched
  // off, and a missing time zone becomes UTC.
  return timed.map((one, index): PackageRoutine => {
    const wanted = slugify(`${key}-${one.key}`, 60);
    return {
      key: makeUniqueKey(packageKey(wanted, `routine-${count + index + 1}`), used),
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

/** The agents of a document as a package that every engine can install. Their chats do not fit into
 * one. */
export function migrationToPackage(
  document: MigrationDocument,
  disabledCards: ReadonlySet<string>,
): { saved: number; skipped: number; document: AgentPackage } {
  const { platform } = document.source;
  const label = PLATFORM_LABELS[platform] ?? PLATFORM_LABELS.custom_other;
  // Agents, skills and routines have separate sets, so a skill may have the same key as an agent.
  const used = { keys: new Set<string>(), skills: new Set<string>(), routines: new Set<string>() };
  const skills: PackageSkillEntry[] = [];
  const routines: PackageRoutine[] = [];
  const apps = connectionsOf(document);
  const counts = { saved: 0, skipped: 0 };

  const agents = document.agents.map((agent, at): PackageAgent => {
    const wanted = agent.key || slugify(agent.name);
    const key = makeUniqueKey(packageKey(wanted, `agent-${at + 1}`, 56), used.keys);
    // Works on copies, so the reviewed document keeps its own flags. A card that is already off
    // there stays off even if its id is not in disabledCards.
    const cards = agent.passport.cards.map((card) => ({
      ...card,
      enabled: card.enabled && !disabledCards.has(card.id),
    }));
    // With three cards of which two are off, this adds 1 to saved and 2 to skipped.
    const saved = cards.filter(({ enabled }) => enabled).length;
    counts.saved += saved;
    counts.skipped += cards.length - saved;
    const names = skillsOf(agent, skills, used.skills);
    const connections = apps.of(agent, at);
    // routines.length is read before the push, so it covers the earlier agents only.
    routines.push(...routinesOf(agent, key, routines.length, used.routines));
    // Optional fields without content are left to omitEmpty. The seed is built from the copied
    // cards, so its notes follow the user's choices. Colours repeat once the palette is used up.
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
        seed: seedOf({ ...agent, passport: { ...agent.passport, cards } }, platform),
      } as Partial<PackageAgent>),
    };
  });
  const slug = slugify(label);
  // For mig_0123456789 this gives 01234567. The same migration leads to the same package id each
  // time.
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
      connections: apps.connections,
      skills,
    }),
  };
}

/**
 * Accepts both shapes: the package nested under its own field, or the package itself without a
 * wrapper.
 */
export const packageOf = (document: MigrationDocument): Json | null => {
  const whole = document.openkova_package_v2;
  if (!whole) return null;
  return isRecord(whole.package) ? whole.package : whole;
};

/**
 * Lists may mix plain keys and objects: ['ada', { id: 'x' }] gives ['ada', 'x']. Anything but an
 * array gives an empty list.
 */
export const keysOf = (list: unknown): string[] =>
  (Array.isArray(list) ? list : []).map((one) =>
    isRecord(one) ? firstText(one, 'key', 'id') : String(one),
  );
