import { AGENT_COLOURS, skillFileText } from '../../src/engine/migration/agentPackage';
import type { ImportedSkill, MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { cutText, slugify } from '../../src/engine/migration/text';
import { CorrectingInput } from '../base/http/input';
import type { Workspace } from '../context';
import { defaultModelForNewBot } from '../integrations/models/modelSelection';
import type { ModelSelection } from '../wire';
import { readBotSettings } from '../workspaces/bots/botSettings';
import {
  type Bot,
  changeBot,
  countLimitedBots,
  createBot,
  listBots,
  requireBot,
} from '../workspaces/bots/bots';
import { changeNote } from '../workspaces/memory/memory';
import { createRoutine, type Routine } from '../workspaces/routines/routines';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { addSkill, listSkills } from '../workspaces/skills/skills';
import { readImportedSchedule, type ScheduledRoutine } from './importedSchedules';

const trimText = (value: unknown, most: number) =>
  cutText(typeof value === 'string' ? value.trim() : '', most);

/**
 * Returns a function that adds the imported skills of a bot one after another. They stay switched
 * off until the user has checked them.
 */
export function createSkillImporter(w: Workspace, botId: string, maker: string, start = 0) {
  const names = new Set(listSkills(w, botId).skills.map(({ name }) => name));
  let number = start;
  return (skill: ImportedSkill): void => {
    number += 1;
    const text = trimText(skill.instructions, 200_000);
    if (!text) return;
    const plain = slugify(trimText(skill.name, 60)) || `skill-${number}`;
    const name = names.has(plain) ? `${plain}-${number}` : plain;
    names.add(name);
    const description = trimText(skill.description, 1000) || name;
    addSkill(w, botId, {
      name,
      text: skillFileText(name, description, text),
      source: maker,
      isEnabled: false,
    });
  };
}

/** Imported routines are paused. Those without a schedule are saved as a note. */
export function importRoutines(
  w: Workspace,
  botId: string,
  routines: ScheduledRoutine[],
  maker: string,
): Routine[] {
  const imported: Routine[] = [];
  const unscheduled: string[] = [];
  for (const one of routines) {
    const [name, prompt] = [trimText(one.name, 80), trimText(one.prompt, 20_000)];
    const schedule = readImportedSchedule(w, one);
    if (schedule && prompt) {
      const fields = { botId, name: name || 'Routine', prompt, isEnabled: false, schedule };
      imported.push(createRoutine(w, fields));
    } else unscheduled.push(`- **${name}**${prompt && ` — ${prompt.replace(/\s+/g, ' ')}`}`);
  }
  if (unscheduled.length === 0) return imported;
  const text = `# Work that began by events\n\n${unscheduled.join('\n')}\n`;
  const path = `memory/routines-from-${maker}.md`;
  changeNote(w, botId, { path, text: text.slice(0, 60_000), actor: 'user' });
  return imported;
}

/**
 * Adds the instructions, skills and routines of an imported agent to a bot, beginning with the part
 * `start`. After each part it yields the number of the next one. Existing instructions stay.
 */
export function* applyAgent(
  w: Workspace,
  botId: string,
  agent: MigrationAgent,
  maker: string,
  start: number,
): Generator<number> {
  const instructions = trimText(agent.soul, 24_000);
  if (instructions && !requireBot(w, botId).settings.instructions)
    changeBot(w, botId, { instructions });
  const isScheduled = (routine: ScheduledRoutine) =>
    trimText(routine.prompt, 20_000) !== '' && readImportedSchedule(w, routine) !== undefined;
  const scheduled = new Set(agent.routines.filter(isScheduled));
  const importSkill = createSkillImporter(w, botId, maker, start);
  const parts = [
    ...agent.skills.map((skill) => () => importSkill(skill)),
    ...[...scheduled].map((routine) => () => importRoutines(w, botId, [routine], maker)),
    () => {
      const others = agent.routines.filter((routine) => !scheduled.has(routine));
      importRoutines(w, botId, others, maker);
    },
  ];
  for (const [index, addPart] of parts.entries()) {
    if (index < start) continue;
    addPart();
    yield index + 1;
  }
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
    instructions: trimText(agent.soul, 24_000) || undefined,
    color,
    modelSelection,
    approvalMode: 'ask',
  });
  defaults.botCount += 1;
  takenColors.add(color);
  return bot;
}
