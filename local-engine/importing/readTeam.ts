import { isMemoryPath, MAIN_NOTE } from '../../src/engine/memoryPaths';
import { indexRecords } from '../../src/engine/migration/fields';
import type {
  ImportedSkill,
  MigrationAgent,
  PassportCard,
} from '../../src/engine/migration/migrationDocument';
import {
  packageToMigration,
  readPackageLists,
} from '../../src/engine/migration/packageToMigration';
import { slugify } from '../../src/engine/migration/text';
import { ApiError, BadInput } from '../base/http/apiError';
import { asFields, type Fields, getText, parseInput } from '../base/http/input';

/** The first line of a read team file. */
export type TeamSummary =
  | { refusal: Pick<ApiError, 'status' | 'code' | 'message' | 'field'> }
  | {
      refusal?: undefined;
      newBotCount: number;
      /** The names of routines whose bot is not in the file. */
      strayRoutines: string[];
    };

/** Every further line. Parts after a bot belong to it. */
export type TeamPart =
  | { as: 'bot'; agent: MigrationAgent; color: string; movedFrom: unknown }
  | { as: 'skill'; skill: ImportedSkill }
  | { as: 'mainNote'; text: string }
  | { as: 'topic'; name: string; lines: string[] }
  | { as: 'cards'; cards: PassportCard[] }
  | { as: 'routine'; name: string; prompt: string; schedule: Fields };

/** Far more than people have. The lists of a bot with more parts would open slowly. */
const MAX_PARTS = 25_000;
export const MAX_MAIN_NOTE_BYTES = 200 * 1024;
/** In characters. The engine is blocked while it adds one part. */
const MAX_PART_LENGTH = 100_000;

function* splitLines(name: string, lines: string[]): Generator<TeamPart> {
  let [first, length] = [0, 0];
  for (const [index, line] of lines.entries()) {
    length += line.length + 1;
    if (length < MAX_PART_LENGTH && index < lines.length - 1) continue;
    yield { as: 'topic', name, lines: lines.slice(first, index + 1) };
    [first, length] = [index + 1, 0];
  }
}

function* readNotes(notes: Fields): Generator<TeamPart> {
  /** Notes in different folders may have the same name. */
  const topics = new Map<string, string[]>();
  for (const [path, text] of Object.entries(notes)) {
    if (typeof text !== 'string' || !text.trim()) continue;
    if (path === MAIN_NOTE) {
      // The additional character shows that the text was longer.
      yield { as: 'mainNote', text: text.slice(0, MAX_MAIN_NOTE_BYTES + 1) };
      continue;
    }
    const plain = path.replace(/^.*\//, '').replace(/\.md$/, '');
    const name = isMemoryPath(path) ? plain : slugify(plain, 60) || 'notes';
    const lines = topics.get(name) ?? [];
    for (const line of text.trimEnd().split('\n')) lines.push(line);
    topics.set(name, lines);
  }
  for (const [name, lines] of topics) yield* splitLines(name, lines);
}

const getRoutineOwner = (routine: Fields): string =>
  getText(routine, 'agent') || getText(routine, 'bot') || getText(routine, 'botId');

function* readParts(
  agents: MigrationAgent[],
  lists: ReturnType<typeof readPackageLists>,
): Generator<TeamPart> {
  const findRoutines = indexRecords(lists.routines, (one) => [getRoutineOwner(one)]);
  for (const [at, { skills, passport, ...agent }] of agents.entries()) {
    const source = lists.agents[at] ?? {};
    const name = getText(source, 'name') || 'Bot';
    yield {
      as: 'bot',
      agent: { ...agent, name, skills: [], routines: [], passport: { ...passport, cards: [] } },
      color: getText(asFields(source.appearance), 'color').slice(0, 40),
      movedFrom: source.moved_from,
    };
    for (const skill of skills) if (skill.instructions.trim()) yield { as: 'skill', skill };
    const notes = asFields(asFields(source.seed).memory);
    yield* readNotes(notes);
    const { cards } = passport;
    if (Object.keys(notes).length === 0 && cards.length > 0) yield { as: 'cards', cards };
    for (const one of findRoutines([agent.key, agent.name])) {
      yield {
        as: 'routine',
        name: getText(one, 'name').slice(0, 80),
        prompt: getText(one, 'prompt').slice(0, 20_000),
        schedule: asFields(one.schedule),
      };
    }
  }
}

function readLines(text: string): string[] {
  const document = packageToMigration(parseInput(text).fields, 'custom_other');
  const lists = readPackageLists(document.openkova_package_v2 ?? {});
  if (document.agents.length === 0) throw new BadInput('agents', 'are missing');
  const newBotCount = lists.agents.filter((agent) => !agent.moved_from).length;
  const lines = [''];
  for (const part of readParts(document.agents, lists)) {
    if (lines.length > MAX_PARTS) {
      throw new ApiError(413, 'too_large', `A team can have at most ${MAX_PARTS} parts.`);
    }
    lines.push(JSON.stringify(part));
  }
  const owners = new Set(document.agents.flatMap(({ key, name }) => [key, name]));
  const strayRoutines = lists.routines
    .filter((one) => !owners.has(getRoutineOwner(one)))
    .map((one) => getText(one, 'name').slice(0, 80));
  lines[0] = JSON.stringify({ newBotCount, strayRoutines } satisfies TeamSummary);
  return lines;
}

/**
 * Reads a team file in the process for untrusted content. Returns a `TeamSummary` and the parts of
 * the team as JSON, each on a line, so that the engine can add them in small steps.
 */
export function readTeam(text: string): string {
  try {
    return readLines(text).join('\n');
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    const { status, code, message, field } = error;
    return JSON.stringify({ refusal: { status, code, message, field } } satisfies TeamSummary);
  }
}
