import { AGENT_COLOURS, skillFileText } from '../../src/engine/migration/agentPackage';
import type { ImportedRoutine, MigrationAgent } from '../../src/engine/migration/migrationDocument';
import { cutText, slugify } from '../../src/engine/migration/text';
import { parseCron } from '../../src/engine/parseCron';
import { isTimeZone, timeZoneOf } from '../base/texts/timeZone';
import type { Workspace } from '../context';
import { defaultModelForNewBot } from '../integrations/models/modelSelection';
import {
  type Bot,
  changeBot,
  createBot,
  listBots,
  requireBelowBotLimit,
  requireBot,
} from '../workspaces/bots/bots';
import { changeNote } from '../workspaces/memory/memory';
import { createRoutine, type Routine } from '../workspaces/routines/routines';
import { addSkill, listSkills } from '../workspaces/skills/skills';

const trimText = (value: unknown, most: number) =>
  cutText(typeof value === 'string' ? value.trim() : '', most);

/** Imported skills stay switched off until the user has checked them. */
function importSkills(
  w: Workspace,
  botId: string,
  { skills }: MigrationAgent,
  maker: string,
): void {
  const names = new Set(listSkills(w, botId).skills.map(({ name }) => name));
  for (const [at, skill] of skills.entries()) {
    const text = trimText(skill.instructions, 200_000);
    if (!text) continue;
    const plain = slugify(trimText(skill.name, 60)) || `skill-${at + 1}`;
    const name = names.has(plain) ? `${plain}-${at + 1}` : plain;
    names.add(name);
    const description = trimText(skill.description, 1000) || name;
    addSkill(w, botId, {
      name,
      text: skillFileText(name, description, text),
      source: maker,
      isEnabled: false,
    });
  }
}

/** Imported routines are paused. Those without a schedule are saved as a note. */
export function importRoutines(
  w: Workspace,
  botId: string,
  routines: ImportedRoutine[],
  maker: string,
): Routine[] {
  const imported: Routine[] = [];
  const unscheduled: string[] = [];
  for (const one of routines) {
    const [name, prompt] = [trimText(one.name, 80), trimText(one.prompt, 20_000)];
    const expression = trimText(one.schedule_cron, 100);
    if (parseCron(expression) && prompt) {
      const wanted = trimText(one.timezone, 64);
      const timeZone = wanted && isTimeZone(wanted) ? wanted : timeZoneOf(w);
      const schedule = { type: 'cron', expression, timeZone };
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
 * Adds the instructions, skills and routines of an imported agent to a bot. Existing instructions
 * stay.
 */
export function applyAgent(
  w: Workspace,
  botId: string,
  agent: MigrationAgent,
  maker: string,
): void {
  const instructions = trimText(agent.soul, 24_000);
  if (instructions && !requireBot(w, botId).settings.instructions)
    changeBot(w, botId, { instructions });
  importSkills(w, botId, agent, maker);
  importRoutines(w, botId, agent.routines, maker);
}

/** Creates a bot from an imported agent. */
export function importAgent(w: Workspace, agent: MigrationAgent, maker: string): Bot {
  requireBelowBotLimit(w);
  const taken = listBots(w).map(({ settings }) => settings.color);
  const bot = createBot(w, {
    name: trimText(agent.name, 100),
    title: trimText(agent.title, 200) || undefined,
    description: trimText(agent.description, 4000) || undefined,
    color: AGENT_COLOURS.find((colour) => !taken.includes(colour)) ?? AGENT_COLOURS[0],
    modelSelection: defaultModelForNewBot(w),
    approvalMode: 'ask',
  });
  applyAgent(w, bot.id, agent, maker);
  return bot;
}
