import { AGENT_COLOURS, skillFileText } from '../../src/engine/migration/agentPackage';
import type { ImportedSkill, MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { collapseText, cutText, slugify } from '../../src/engine/migration/text';
import { CorrectingInput } from '../base/http/input';
import { newId } from '../base/ids';
import type { Workspace } from '../context';
import { defaultModelForNewBot } from '../integrations/models/modelSelection';
import type { ModelSelection } from '../wire';
import { readBotSettings } from '../workspaces/bots/botSettings';
import { type Bot, countLimitedBots, createBot, listBots } from '../workspaces/bots/bots';
import { createRoutine, type Routine } from '../workspaces/routines/routines';
import type { Schedule } from '../workspaces/routines/schedule';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { addSkill, findSkill } from '../workspaces/skills/skills';
import { EventRoutines } from './eventRoutines';
import { readImportedSchedule, type ScheduledRoutine } from './importedSchedules';

const trimText = (value: unknown, most: number) =>
  cutText(typeof value === 'string' ? value.trim() : '', most);

/** An imported skill as it is stored. */
export interface SkillToAdd {
  /** The name that it gets, unless the bot already has a skill with this name. */
  name: string;
  /** Returns the front matter, which names and describes the skill. */
  headFor(name: string): string;
  textFor(name: string): string;
}

/** `number` serves as the name of a skill without one. */
export function readImportedSkill(skill: ImportedSkill, number: number): SkillToAdd {
  const text = trimText(skill.instructions, 200_000);
  const description = trimText(skill.description, 1000);
  const format = (name: string, content: string) =>
    skillFileText(name, description || name, content);
  return {
    name: slugify(trimText(skill.name, 60)) || `skill-${number}`,
    headFor: (name) => format(name, '').trimEnd(),
    textFor: (name) => format(name, text),
  };
}

/** In an export with thousands of skills of one name, counting them one by one would take minutes. */
const MAX_NUMBERED_NAMES = 50;

function findFreeName(w: Workspace, botId: string, name: string): string {
  for (let number = 1; number <= MAX_NUMBERED_NAMES; number++) {
    const free = number === 1 ? name : `${name}-${number}`;
    if (!findSkill(w, botId, free)) return free;
  }
  return `${name}-${newId()}`;
}

/**
 * Adds an imported skill, which stays switched off until the user has checked it. Returns its
 * name.
 */
export function addImportedSkill(
  w: Workspace,
  botId: string,
  skill: SkillToAdd,
  maker: string,
): string {
  const name = findFreeName(w, botId, skill.name);
  addSkill(w, botId, { name, text: skill.textFor(name), source: maker, isEnabled: false });
  return name;
}

export const readInstructions = ({ soul }: MigrationAgent): string => trimText(soul, 24_000);

/** An imported routine as it is stored. */
export interface ImportedRoutineFields {
  name: string;
  prompt: string;
  /** Absent if an event started the routine, or if it could never run again. */
  schedule?: Schedule;
}

export function readRoutine(w: Workspace, routine: ScheduledRoutine): ImportedRoutineFields {
  const prompt = trimText(routine.prompt, 20_000);
  const schedule = prompt ? readImportedSchedule(w, routine) : undefined;
  const name = collapseText(trimText(routine.name, 80));
  return { name: name || (schedule ? 'Routine' : ''), prompt, schedule };
}

/** Imported routines are paused. */
export const addImportedRoutine = (
  w: Workspace,
  botId: string,
  { schedule = {}, ...texts }: ImportedRoutineFields,
): Routine => createRoutine(w, { botId, ...texts, schedule, isEnabled: false });

/** Routines without a schedule are saved as a note. */
export function importRoutines(
  w: Workspace,
  botId: string,
  routines: ScheduledRoutine[],
  maker: string,
): Routine[] {
  const events = new EventRoutines(w, botId, maker);
  const imported = routines.flatMap((one) => {
    const routine = readRoutine(w, one);
    if (routine.schedule) return addImportedRoutine(w, botId, routine);
    events.add(routine);
    return [];
  });
  events.save();
  return imported;
}

/** What the next imported bot depends on. An import reads it once, because there can be many bots. */
export interface ImportedBotDefaults {
  botCount: number;
  takenColors: Set<string | undefined>;
  modelSelection: ModelSelection;
}

export function readBotDefaults(w: Workspace): ImportedBotDefaults {
  const bots = listBots(w);
  return {
    botCount: countLimitedBots(w, bots),
    takenColors: new Set(bots.map(({ settings }) => settings.color)),
    modelSelection: defaultModelForNewBot(w),
  };
}

/** Creates a bot from an imported agent, without its skills and routines. */
export function importAgent(
  w: Workspace,
  agent: MigrationAgent,
  defaults: ImportedBotDefaults,
  wantedColor?: string,
): Bot {
  const { botCount, takenColors, modelSelection } = defaults;
  requireBelowLimit(w, 'maxBots', botCount);
  const color =
    wantedColor || (AGENT_COLOURS.find((one) => !takenColors.has(one)) ?? AGENT_COLOURS[0]);
  const texts = {
    name: trimText(agent.name, 100) || 'Bot',
    title: trimText(agent.title, 200) || undefined,
    description: trimText(agent.description, 4000) || undefined,
  };
  const bot = createBot(w, {
    ...texts,
    ...readBotSettings(new CorrectingInput(texts)),
    instructions: readInstructions(agent) || undefined,
    color,
    modelSelection,
    approvalMode: 'ask',
  });
  defaults.botCount += 1;
  takenColors.add(color);
  return bot;
}
