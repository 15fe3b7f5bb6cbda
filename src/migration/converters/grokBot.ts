/*
 * Turns the parsed export of Grok Bot into an agent package plus a summary with counts and
 * warnings. Bots are first normalized to uniform fields; then skills, routines and connections are
 * built per bot and collected into package-wide lists. One group of used-name sets is shared by
 * the bots, so bots have to be processed one after another. Content that cannot become an active
 * part, such as an event routine, goes into the memory notes or leads to a warning. Connection
 * addresses pass through safeMcpUrl before they enter the package.
 */
import { hashText } from '../../engine/hashText';
import {
  AGENT_COLOURS,
  type AgentPackage,
  EVENT_ROUTINES_NOTE,
  makePackage,
  type PackageAgent,
  type PackageConnection,
  type PackageRoutine,
  type PackageSkillEntry,
  skillFileText,
  skillSlug,
  uniqueSlug,
} from '../../engine/migration/agentPackage';
import {
  firstTrimmedText,
  type Json,
  omitEmpty,
  recordsOf,
  trimmed,
  withoutFrontMatter,
} from '../../engine/migration/fields';
import { cronScheduleFromImport } from '../../engine/migration/importedSchedule';
import { GROK_BOT_HEADINGS } from '../../engine/migration/memoryHeadings';
import { cutPart, type ShortenedPart } from '../../engine/migration/shortenedParts';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { isRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

/**
 * The first three limits count entries per bot, and the last two count characters. The note limit
 * applies separately to MEMORY.md and to the note about event routines.
 */
const LIMITS = { skills: 30, routines: 50, apps: 20, note: 256_000, prompt: 20_000 };

interface GrokRoutine {
  name: string;
  instruction: string;
  trigger: string;
  cron: string;
  when: string;
  timeZone: string;
  details: string;
}

interface GrokBotAgent {
  name: string;
  title: string;
  description: string;
  instructions: string;
  memories: string[];
  userFacts: string[];
  handover: string;
  skills: { name: string; description: string; instructions: string }[];
  routines: GrokRoutine[];
  apps: { name: string; url: string; transport: string; headerNames: string[] }[];
}

/**
 * Accepts plain texts and records in the same list. A value that is not a list gives an empty
 * result, and items without text are dropped.
 */
const parseTextList = (value: unknown): string[] =>
  (Array.isArray(value) ? value : [])
    .map((one) => (isRecord(one) ? firstTrimmedText(one, 'text', 'content', 'name') : trimmed(one)))
    .filter(Boolean);

/**
 * Returns a list so that flatMap can drop unusable items. A skill given only as a string keeps its
 * name but has no instructions, so buildSkills leaves it out later.
 */
function readSkill(one: unknown): GrokBotAgent['skills'] {
  if (typeof one === 'string') return [{ name: one, description: '', instructions: '' }];
  if (!isRecord(one)) return [];
  return [
    {
      name: firstTrimmedText(one, 'name', 'title'),
      description: firstTrimmedText(one, 'description', 'summary'),
      instructions: firstTrimmedText(one, 'instructions', 'body', 'content', 'text'),
    },
  ];
}

/**
 * The trigger is lowercased because it only appears as a label in a note. What decides whether a
 * routine is activated is its schedule, not its trigger.
 */
const readRoutine = (one: Json): GrokRoutine => ({
  name: firstTrimmedText(one, 'name', 'title'),
  instruction: firstTrimmedText(one, 'instruction', 'prompt', 'instructions', 'task'),
  trigger: trimmed(one.trigger).toLowerCase(),
  cron: firstTrimmedText(one, 'schedule_cron', 'cron', 'cronExpression'),
  when: firstTrimmedText(one, 'schedule_text', 'schedule', 'when'),
  timeZone: firstTrimmedText(one, 'timezone', 'timeZone', 'tz'),
  details: firstTrimmedText(one, 'trigger_details', 'details'),
});

/**
 * An app may be a record or just a name. Without a name it is dropped; with a name but no address
 * it stays here, so that grokExportToPackage can still warn that the app must be connected again.
 * Of the headers only the names are read, so their values do not reach the package.
 */
function readApp(one: unknown): GrokBotAgent['apps'] {
  const app = isRecord(one) ? one : { name: one };
  const name = collapseText(firstTrimmedText(app, 'name', 'label', 'id', 'slug'));
  if (!name) return [];
  return [
    {
      name,
      url: firstTrimmedText(app, 'mcp_url', 'mcpUrl', 'url'),
      transport: firstTrimmedText(app, 'transport', 'type').toLowerCase(),
      headerNames: isRecord(app.headers) ? Object.keys(app.headers) : [],
    },
  ];
}

/**
 * The first value that is a list wins, even if it is empty: an empty apps list hides a filled
 * plugins list.
 */
const findList = (...values: unknown[]): unknown[] => values.find(Array.isArray) ?? [];

/**
 * Converts an exported bot to uniform field names, because exports use different ones. Returns
 * null if the bot has no name.
 */
export function normalizeGrokBotAgent(bot: Json): GrokBotAgent | null {
  const name = collapseText(trimmed(bot.name));
  if (!name) return null;
  // The handover can be one text or a list. A single value is wrapped into a list, so both forms
  // take the same path: the items "a" and "b" become two lines, and a missing handover becomes an
  // empty text.
  const { handover } = bot;
  return {
    name,
    title: collapseText(trimmed(bot.title)),
    description: trimmed(bot.description),
    instructions: firstTrimmedText(bot, 'instructions', 'soul', 'systemPrompt'),
    memories: parseTextList(bot.memories),
    userFacts: parseTextList(bot.user_facts ?? bot.userFacts),
    handover: parseTextList(Array.isArray(handover) ? handover : [handover]).join('\n'),
    skills: findList(bot.skills).flatMap(readSkill),
    routines: recordsOf(bot.routines).map(readRoutine),
    apps: findList(bot.apps, bot.plugins, bot.integrations).flatMap(readApp),
  };
}

/**
 * Matches anywhere in a parameter name and ignores case, so access_token and apiKey are both
 * removed. A harmless name that contains one of these words is removed too.
 */
const secretParameter = /key|token|secret|pass|auth|sig|session|credential/i;
/**
 * A path part counts as a token if it has at least 24 characters, all of them letters, digits,
 * underscores or hyphens, with at least one letter and one digit. A long hyphenated name without
 * digits therefore passes.
 */
const tokenSegment = /^(?=.*\d)(?=.*[A-Za-z])[\w-]{24,}$/;

/**
 * Removes possible secrets from the URL of a server. Returns null if the path may contain a
 * secret.
 */
export function safeMcpUrl(text: string): string | null {
  if (!URL.canParse(text)) return null;
  const url = new URL(text);
  // An address with a login is rejected as a whole instead of being stripped, as is any protocol
  // other than https.
  if (url.protocol !== 'https:' || url.username || url.password) return null;
  // The names are copied first because the iterator of searchParams is live, and deleting during
  // the loop would skip entries. For "?token=1&v=2" only "?v=2" remains.
  for (const name of [...url.searchParams.keys()]) {
    if (secretParameter.test(name)) url.searchParams.delete(name);
  }
  return url.pathname.split('/').some((part) => tokenSegment.test(part)) ? null : url.href;
}

/** A memory of several lines stays one item, also if it contains a list. */
const formatList = (items: string[]) =>
  `${items.map((item) => `- ${item.replaceAll('\n', '\n  ')}`).join('\n')}\n`;

/**
 * The parts are joined with a line break, and the lists already end with one, which leaves a blank
 * line before the next heading. A bot with only a handover gets no main heading, and a bot without
 * any memory gives an empty text.
 */
function formatMemory({ memories, userFacts, handover }: GrokBotAgent): string {
  const parts = [
    memories.length + userFacts.length > 0 && `# ${GROK_BOT_HEADINGS.all}\n`,
    memories.length > 0 && `## ${GROK_BOT_HEADINGS.memories}\n\n${formatList(memories)}`,
    userFacts.length > 0 && `## ${GROK_BOT_HEADINGS.userFacts}\n\n${formatList(userFacts)}`,
    handover && `## ${GROK_BOT_HEADINGS.handover}\n\n${handover}`,
  ];
  return parts.filter(Boolean).join('\n').slice(0, LIMITS.note);
}

/**
 * Names already taken in the whole package. The same sets must be passed for all bots, or two bots
 * with a skill of the same name would get equal names.
 */
interface UsedNames {
  keys: Set<string>;
  skills: Set<string>;
  routines: Set<string>;
  connections: Set<string>;
}

/**
 * The limit is applied before skills without instructions are dropped, so those still use up
 * places. The fallback name uses the position in the bot's list: the third skill gets skill-3 if
 * its name gives no slug.
 */
function buildSkills(agent: GrokBotAgent, used: UsedNames): PackageSkillEntry[] {
  return agent.skills.slice(0, LIMITS.skills).flatMap((skill, index) => {
    const instructions = withoutFrontMatter(skill.instructions);
    if (!instructions) return [];
    const name = uniqueSlug(skillSlug(skill.name), used.skills, `skill-${index + 1}`);
    // The first line with content serves as the description if the export has none; the skill name
    // is the last resort.
    const first = instructions.split('\n').find((line) => line.trim());
    const description = cutText(collapseText(skill.description || first || skill.name), 1024);
    return [{ name, description, instructions: skillFileText(name, description, instructions) }];
  });
}

/** Returns the routines with a supported schedule, and notes about the others. */
function buildRoutines(agent: GrokBotAgent, key: string, used: UsedNames) {
  const routines: PackageRoutine[] = [];
  const notes: string[] = [];
  const shortened: ShortenedPart[] = [];
  for (const [index, one] of agent.routines.slice(0, LIMITS.routines).entries()) {
    // A routine without an instruction has nothing to run, so it gives neither a routine nor a
    // note.
    if (!one.instruction) continue;
    // The schedule text is passed under the name schedule, next to the cron and time zone fields
    // of the routine. The result decides between an active package routine and a note.
    const schedule = cronScheduleFromImport({ ...one, schedule: one.when });
    if (schedule) {
      const name = cutText(`${agent.name}: ${collapseText(one.name) || 'routine'}`, 80);
      // Routines arrive switched off, so installing the package does not start them. A prompt over
      // the limit is cut, and cutPart gets the shortened list that later ends up on the agent.
      routines.push({
        key: uniqueSlug(`${key}-${one.name}`, used.routines, `routine-${index + 1}`),
        name,
        agent: key,
        prompt: cutPart(one.instruction, LIMITS.prompt, { kind: 'routines', name }, shortened),
        runOn: 'kova',
        schedule,
        durationMinutes: 30,
        enabledAfterInstall: false,
      });
    } else {
      const details = one.details || one.when || 'n/a';
      notes.push(
        `## ${one.name || 'routine'}\n\n- Trigger: ${one.trigger || 'unknown'}\n- Details: ${details}\n\n${one.instruction}`,
      );
    }
  }
  return { routines, notes, shortened };
}

/**
 * Allows the characters of an HTTP header name, up to 128 of them. A name with a space or a colon
 * is left out of valueNames.
 */
const headerNamePattern = /^[\w!#$%&'*+.^|~`-]{1,128}$/;

/**
 * Apps whose address safeMcpUrl rejects are skipped. The count is the number of connections from
 * earlier bots and keeps the fallback keys running through the package: with a count of 2, the
 * first fallback here is server-3.
 */
function buildConnections(
  agent: GrokBotAgent,
  used: UsedNames,
  count: number,
): PackageConnection[] {
  const built: PackageConnection[] = [];
  for (const app of agent.apps.slice(0, LIMITS.apps)) {
    const url = safeMcpUrl(app.url);
    if (!url) continue;
    // The transport is SSE if the export says so or if the path ends in /sse, with or without a
    // final slash. Everything else is treated as http.
    const usesSse = app.transport === 'sse' || /\/sse\/?$/.test(new URL(url).pathname);
    built.push({
      key: uniqueSlug(app.name, used.connections, `server-${count + built.length + 1}`, 28),
      label: cutText(app.name, 100),
      reason: cutText(`${agent.name} used ${app.name} in Grok Bot.`, 240),
      mcp: {
        transport: usesSse ? 'sse' : 'http',
        url,
        valueNames: app.headerNames.filter((name) => headerNamePattern.test(name)).slice(0, 32),
      },
    });
  }
  return built;
}

export interface AgentExportSummary {
  document: AgentPackage | Json;
  sourceLabel: string;
  agents: { name: string; skills: number; routines: number; memories: number }[];
  skills: number;
  routines: number;
  warnings: string[];
}

/**
 * Converts the export of the Grok Bot browser tool to a package. Throws errors with messages for
 * the user.
 */
export function grokExportToPackage(value: Json): AgentExportSummary {
  // Only a number above 1 is refused. An export without a version, or with a version that is not a
  // number, is still read.
  if (typeof value.version === 'number' && value.version > 1) {
    throw new Error(
      translate('Этот экспорт создан более новой версией Grok Bot и пока не поддерживается.'),
    );
  }
  // Bots without a name give null, which becomes an empty list here and disappears. The export
  // fails only if no named bot is left.
  const bots = recordsOf(value.bots).flatMap((bot) => normalizeGrokBotAgent(bot) ?? []);
  if (bots.length === 0) throw new Error(translate('В экспорте не найдено агентов с именами.'));

  const used: UsedNames = {
    keys: new Set(),
    skills: new Set(),
    routines: new Set(),
    connections: new Set(),
  };
  const content = {
    skills: [] as PackageSkillEntry[],
    routines: [] as PackageRoutine[],
    connections: [] as PackageConnection[],
  };
  const warnings: string[] = [];
  const agents = bots.map((bot, at): PackageAgent => {
    // The key must exist before the routines are built, because they refer to their agent by it.
    // Two bots with the same name still get different keys through the shared set.
    const key = uniqueSlug(bot.name, used.keys, `grok-bot-${at + 1}`);
    const skills = buildSkills(bot, used);
    const { routines, notes, shortened } = buildRoutines(bot, key, used);
    const name = cutText(bot.name, 100);
    // This has to run before the new connections are pushed, since the current length of the list
    // is the starting number for fallback keys.
    const connections = buildConnections(bot, used, content.connections.length);
    content.skills.push(...skills);
    content.routines.push(...routines);
    content.connections.push(...connections);
    if (notes.length > 0) {
      warnings.push(
        translate(
          '{value0}: расписания по событиям или в нечитаемом виде сохранены в память, но не включены.',
          { value0: bot.name },
        ),
      );
    }
    // This warning appears only if none of the apps could be carried over. It does not appear when
    // at least one connection was built.
    if (bot.apps.length > 0 && connections.length === 0) {
      warnings.push(
        translate(
          '{value0}: приложения нужно подключить заново; адреса с секретами не перенесены.',
          { value0: bot.name },
        ),
      );
    }
    const events = `# ${bot.name}: routines to recreate\n\nThese event or unreadable schedules were not activated.\n\n${notes.join('\n\n')}`;
    // Without notes the second value is false, and omitEmpty removes it. The cast relies on that,
    // because afterwards only texts remain.
    const memory = omitEmpty({
      'MEMORY.md': formatMemory(bot),
      [EVENT_ROUTINES_NOTE]: notes.length > 0 && events.slice(0, LIMITS.note),
    }) as Record<string, string>;
    // The order of the fields matters: cutPart may add to shortened while the soul is built, so
    // the check of shortened.length has to come after it. The colour follows from the name and the
    // instructions, so a repeated import of an unchanged bot gives the same one.
    return {
      key,
      name,
      appearance: {
        color:
          AGENT_COLOURS[hashText(`${bot.name}\n${bot.instructions}`) % AGENT_COLOURS.length] ??
          AGENT_COLOURS[0],
      },
      ...omitEmpty({
        title: cutText(bot.title, 200),
        description: cutText(bot.description, 4000),
        soul: cutPart(bot.instructions, 24_000, { kind: 'instructions', name }, shortened),
      }),
      ...(shortened.length > 0 && { shortened }),
      ...(skills.length > 0 && { skills: skills.map(({ name }) => name) }),
      ...(connections.length > 0 && { connections: connections.map((one) => one.key) }),
      ...(Object.keys(memory).length > 0 && { seed: { memory } }),
    };
  });
  // The package id depends on the names and souls of the agents, so the same export gives the same
  // id again. The hash is padded before it is cut: 1a2b3 becomes 0001a2b3 and then 0001a2.
  const souls = hashText(JSON.stringify(agents.map(({ name, soul }) => [name, soul ?? null])));
  const number = souls.toString(16).padStart(8, '0').slice(0, 6);
  return {
    document: makePackage({
      id: `${slugify(bots[0]?.name ?? '') || 'grok-bot'}-${number}`,
      name: 'Grok Imported Agents',
      tagline: 'Agents brought over from Grok Bot',
      summary: 'Imported from a reviewed Grok Bot browser export.',
      source: 'Grok Bot',
      agents,
      ...content,
    }),
    sourceLabel: 'Grok Bot export',
    agents: bots.map((bot) => ({
      name: bot.name,
      skills: bot.skills.filter(({ instructions }) => instructions).length,
      routines: bot.routines.filter((one) => cronScheduleFromImport({ ...one, schedule: one.when }))
        .length,
      memories: bot.memories.length + bot.userFacts.length + Number(Boolean(bot.handover)),
    })),
    skills: content.skills.length,
    routines: content.routines.length,
    warnings,
  };
}
