/*
 * Turns a package, a backup or an answer to the export prompt into one migration document. The
 * input is redacted first, then its lists are located, and the skills and routines are indexed
 * once for all agents. Each agent is then read with these lookups, and its notes become memory
 * cards. The coverage is calculated last, because it counts what the agents have actually
 * received.
 */
import { translate } from '../../i18n/translate';
import { isRecord } from '../records/coerce';
import { EVENT_ROUTINES_NOTE, makeUniqueKey } from './agentPackage';
import {
  categoryCoverage,
  LOCAL_ACCOUNT,
  migrationId,
  newMigrationAgent,
  overallCoverage,
} from './buildDocument';
import { describeCoverage, describeMissing } from './coverage';
import {
  firstTrimmedText,
  indexRecords,
  type Json,
  omitEmpty,
  recordOf,
  recordsOf,
  trimmed,
  withoutFrontMatter,
} from './fields';
import {
  type ImportedRoutine,
  type ImportPlatform,
  MIGRATION_FORMAT,
  type MigrationAgent,
  type MigrationDocument,
} from './migrationDocument';
import { addMemoryCards, countCards } from './passport';
import { mergeRedactionReports, type RedactionReport, redactImportValue } from './redaction';
import { readShortenedParts } from './shortenedParts';
import { collapseText, cutText, slugify } from './text';

/**
 * An empty list is passed over like a missing one, so `agents: []` still lets `bots` supply the
 * agents.
 */
const firstFilledList = (...lists: unknown[]): Json[] =>
  recordsOf(lists.find((list) => Array.isArray(list) && list.length > 0));

/**
 * Returns the agents, skills and other lists of an import. Packages, backups and answers to the
 * export prompt store them in different places.
 */
export function readPackageLists(value: Json) {
  // The content may be nested in `package`, but `bots` and the second source of `routines` are
  // still read from the outer value.
  const source = isRecord(value.package) ? value.package : value;
  // Skills are either an object with a list of `entries` or a plain list. Filled `entries` take
  // precedence.
  const skills = recordOf(source.skills).entries;
  return {
    source,
    agents: firstFilledList(source.agents, value.bots),
    skills: firstFilledList(skills, source.skills),
    routines: firstFilledList(source.routines, value.routines),
    connections: recordsOf(source.connections),
  };
}

/**
 * Puts each routine on one line. Each line later becomes a separate memory, and a trigger without
 * its routine would mean nothing.
 */
const joinRoutineLines = (notes: string): string =>
  notes
    .split(/^## /m)
    .slice(1)
    .map((one) => one.split('\n').map((line) => line.replace(/^- /, '').trim()))
    .map((parts) => `- ${parts.filter((part) => part && part !== 'Details: n/a').join('; ')}`)
    .join('\n');

/** Returns the notes of an agent. A heading in one of them says nothing about the next one. */
function readMemory(agent: Json): string[] {
  // The note on event routines is regrouped by its "## " headings: "## Daily", "- Event: mail" and
  // "- Details: n/a" become the single line "- Daily; Event: mail". Text before the first heading
  // is dropped.
  const notes = Object.entries(recordOf(recordOf(agent.seed).memory));
  const seeded = notes.map(([path, text]) =>
    path === EVENT_ROUTINES_NOTE ? joinRoutineLines(trimmed(text)) : text,
  );
  // The agent's own memory comes before the seeded notes, which decides the order of the cards.
  // Empty notes are removed, so `readAgent` can tell from the length whether there was any memory.
  return [agent.memory, ...seeded].map(trimmed).filter(Boolean);
}

/**
 * Returns a function that finds the routines of an agent. Packages name the agent of a routine by
 * its key or by its name.
 */
export function indexRoutines(routines: Json[]) {
  // The prefixes keep keys and names apart. A routine with only `botId: 'Ada'` is filed under "key
  // Ada", so an agent that is merely named Ada does not receive it.
  const find = indexRecords(routines, (one) => [
    `key ${firstTrimmedText(one, 'agent', 'bot', 'botId')}`,
    `name ${firstTrimmedText(one, 'agent', 'bot')}`,
  ]);
  return ({ key, name }: Pick<MigrationAgent, 'key' | 'name'>) =>
    find([`key ${key}`, `name ${name}`]);
}

const indexSkills = (skills: Json[]) =>
  indexRecords(skills, (one) => [trimmed(one.name)].filter(Boolean));

function readRoutines(own: Json[]): ImportedRoutine[] {
  return own.map((one, index) => {
    const schedule = recordOf(one.schedule);
    // The nested expression wins over the flat fields. Without any of them, the routine is kept as
    // "event_note_only".
    const cron = trimmed(schedule.expression) || firstTrimmedText(one, 'schedule_cron', 'cron');
    const timezone = trimmed(schedule.timeZone);
    return {
      key: trimmed(one.key) || `routine-${index + 1}`,
      name: collapseText(trimmed(one.name)) || 'routine',
      prompt: firstTrimmedText(one, 'prompt', 'instruction'),
      ...(cron && { schedule_cron: cron }),
      ...(timezone && { timezone }),
      trigger_kind: cron ? 'schedule' : 'event_note_only',
      paused: true,
    };
  });
}

function readAgent(
  agent: Json,
  at: number,
  findSkills: ReturnType<typeof indexSkills>,
  findRoutines: ReturnType<typeof indexRoutines>,
  usedIds: Set<string>,
  now: number,
) {
  const name = trimmed(agent.name) || translate('Агент без имени');
  // The last resort is the position, such as "agent-1" for the first agent, if the name yields no
  // slug.
  const key = firstTrimmedText(agent, 'key', 'id') || slugify(name) || `agent-${at + 1}`;
  // A skill can be given by its name alone or as an object. Both forms are looked up in the shared
  // list.
  const named = (Array.isArray(agent.skills) ? agent.skills : []).map((one) =>
    isRecord(one) ? trimmed(one.name) : trimmed(one),
  );
  // Backups store the skills inside their bots.
  const ownSkills = recordsOf(agent.skills).filter(
    (one) => trimmed(one.name) && trimmed(one.instructions),
  );
  const skills = [...ownSkills, ...findSkills(named)];
  // If the third agent has a key that is already taken, "ada" becomes "ada-3" before
  // `makeUniqueKey` gets it. Only the id changes: `key` stays as it was, because routines refer to
  // it.
  const id = makeUniqueKey(usedIds.has(key) ? `${key}-${at + 1}` : key, usedIds);
  // The stored name is cut to 100 characters, but the routines are looked up by the full name, as
  // the package spells it.
  const read = newMigrationAgent(id, key, cutText(name, 100), now, {
    ...omitEmpty({
      title: trimmed(agent.title),
      description: trimmed(agent.description),
      soul: firstTrimmedText(agent, 'soul', 'instructions'),
    }),
    skills: skills.map((one) => ({
      name: trimmed(one.name),
      description: trimmed(one.description),
      instructions: withoutFrontMatter(trimmed(one.instructions)),
    })),
    routines: readRoutines(findRoutines({ key, name })),
    ...(agent.shortened !== undefined && { shortened: readShortenedParts(agent.shortened) }),
  });
  const memory = readMemory(agent);
  // Adds the cards to `read` itself, so this must happen before `countCards` runs.
  addMemoryCards(read, memory, 'export');
  return { agent: read, hasMemory: memory.length > 0 };
}

/**
 * Counts per agent: a skill that two agents use counts twice, and a routine that no agent matches
 * does not count.
 */
const countItems = (agents: MigrationAgent[], list: 'skills' | 'routines'): number =>
  agents.reduce((sum, agent) => sum + agent[list].length, 0);

/** Converts an installable package to a document that the user can review. */
export function packageToMigration(
  value: Json,
  platform: ImportPlatform,
  earlier?: RedactionReport,
  now = Date.now(),
): MigrationDocument {
  // Everything below reads `whole` instead of `value`. Otherwise unredacted text would get into
  // the agents or into the package that is stored with the document.
  const { value: whole, report } = redactImportValue(value);
  const lists = readPackageLists(whole);
  const [findSkills, findRoutines] = [indexSkills(lists.skills), indexRoutines(lists.routines)];
  // Shared by all agents, because their ids must differ within the whole document.
  const usedIds = new Set<string>();
  const read = lists.agents.map((agent, at) =>
    readAgent(agent, at, findSkills, findRoutines, usedIds, now),
  );
  const agents = read.map(({ agent }) => agent);
  const hasMemory = read.some((one) => one.hasMemory);
  const [skills, routines] = [countItems(agents, 'skills'), countItems(agents, 'routines')];
  // Connections are counted for the whole package, since `readAgent` assigns none to an agent.
  const apps = lists.connections.length;
  const isGrok = platform === 'grok_bot';
  // The same note explains the history in the coverage and, for Grok, in the missing reasons.
  const history = isGrok ? 'mig.note_grok_history' : 'mig.note_history_later';
  const some = (count: number) => (count > 0 ? 'complete' : 'unavailable');
  // Several agents together count as one team: three agents give "complete" with 1, a single agent
  // gives "unavailable" with 0. History and attachments have a count of 0 for every platform, as
  // nothing here reads them.
  const categories: MigrationDocument['coverage']['categories'] = {
    profile: categoryCoverage(some(agents.length), agents.length),
    memory: describeCoverage(
      hasMemory ? 'complete' : 'unavailable',
      countCards(agents),
      !hasMemory && 'mig.note_no_memory',
    ),
    history: describeCoverage(isGrok ? 'partial' : 'unavailable', 0, history),
    attachments: describeCoverage('unavailable', 0, 'mig.note_history_later'),
    skills: describeCoverage(some(skills), skills),
    routines: describeCoverage(
      some(routines),
      routines,
      routines > 0 && 'mig.note_routines_paused',
    ),
    connections: describeCoverage(
      apps > 0 ? 'partial' : 'unavailable',
      apps,
      apps > 0 && 'mig.note_reconnect',
    ),
    teams: categoryCoverage(
      agents.length > 1 ? 'complete' : 'unavailable',
      agents.length > 1 ? 1 : 0,
    ),
  };
  const code = 'requires_second_step';
  // The migration id is built from the platform and the agents' keys in their order, so it does
  // not depend on the names when keys are given.
  return {
    format: MIGRATION_FORMAT,
    schema_version: 1,
    migration_id: migrationId(platform, agents.map(({ key }) => key).join(',')),
    created_at: now,
    source: { platform, channel: 'prompt_export', source_account: LOCAL_ACCOUNT },
    coverage: {
      overall: overallCoverage(categories),
      honest_label: translate('mig.honest_label'),
      categories,
      missing_reasons: [
        ...(isGrok
          ? [describeMissing('history', code, history, { hint: 'mig.hint_grok_history' })]
          : []),
        ...(apps > 0 ? [describeMissing('connections', code, 'mig.note_reconnect')] : []),
      ],
    },
    redaction_report: mergeRedactionReports(earlier, report),
    agents,
    openkova_package_v2: whole,
  };
}
