import { AGENT_COLOURS, skillFileText, skillSlug } from '../../src/engine/migration/agentPackage';
import type { ImportedSkill, MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { cutText } from '../../src/engine/migration/text';
import { CorrectingInput } from '../base/http/input';
import type { Workspace } from '../context';
import { defaultModelForNewBot } from '../integrations/models/modelSelection';
import type { ModelSelection } from '../wire';
import { readBotSettings } from '../workspaces/bots/botSettings';
import { type Bot, countLimitedBots, createBot, listBots } from '../workspaces/bots/bots';
import { requireBelowLimit } from '../workspaces/settings/limits';
import { addSkill, findSkill } from '../workspaces/skills/skills';
import { readInstructions } from './importInstructions';

const trimText = (value: unknown, most: number) =>
  cutText(typeof value === 'string' ? value.trim() : '', most);

/** In characters. Longer skills would block the engine. */
export const MAX_SKILL_LENGTH = 200_000;

export const readSkillText = ({ instructions }: ImportedSkill): string =>
  trimText(instructions, MAX_SKILL_LENGTH);

/**
 * Returns a function that adds imported skills to a bot. They stay switched off until the user has
 * checked them. `number` serves as the name of a skill without one.
 */
export function createSkillImporter(w: Workspace, botId: string, maker: string) {
  /** The next number for each name that is taken. Thousands of skills can have the same one. */
  const numbers = new Map<string, number>();
  const countNumbered = (name: string): number =>
    w.db.first<{ count: number }>(
      // The colon is the character after the digits.
      'SELECT COUNT(*) AS count FROM skills WHERE botId = ? AND name > ? AND name < ?',
      ...[botId, `${name}-0`, `${name}-:`],
    )?.count ?? 0;
  function findFreeName(name: string): string {
    if (!findSkill(w, botId, name)) return name;
    let number = numbers.get(name) ?? Math.max(2, countNumbered(name));
    while (findSkill(w, botId, `${name}-${number}`)) number += 1;
    numbers.set(name, number + 1);
    return `${name}-${number}`;
  }
  return (skill: ImportedSkill, number: number): void => {
    const name = findFreeName(skillSlug(trimText(skill.name, 60)) || `skill-${number}`);
    const description = trimText(skill.description, 1000) || name;
    const text = skillFileText(name, description, readSkillText(skill));
    addSkill(w, botId, { name, text, source: maker, isEnabled: false });
  };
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
