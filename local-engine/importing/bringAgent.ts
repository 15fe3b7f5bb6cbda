/*
 * Turns an agent from another assistant into a bot with settings, skills and routines. bringAgent
 * creates the bot and hands it to teachBot, which can also be used for a bot that exists already.
 * Text from the agent passes through textOf, which trims it and limits its length. Skills and
 * routines arrive switched off.
 */
import { AGENT_COLOURS, skillFileText } from '../../src/engine/migration/agentPackage';
import type { ImportedRoutine, MigrationAgent } from '../../src/engine/migration/document';
import { cutText, slugify } from '../../src/engine/migration/text';
import { parseCron } from '../../src/engine/parseCron';
import { isTimeZone, timeZoneOf } from '../base/words/timeZone';
import type { Workspace } from '../context';
import {
  type Bot,
  changeBot,
  createBot,
  findBot,
  listBots,
  needRoomForBot,
} from '../homes/bots/bots';
import { changeNote } from '../homes/memory/memory';
import { createRoutine, type Routine } from '../homes/routines/routines';
import { addSkill, listSkills } from '../homes/skills/skills';
import { usualModel } from '../reach/models/selection';

/**
 * Anything that is not a string counts as empty text, so callers need only one check for missing
 * and malformed values.
 */
const textOf = (value: unknown, most: number) =>
  cutText(typeof value === 'string' ? value.trim() : '', most);

/** Whatever an agent has learned elsewhere waits for the user's look at it. */
function bringSkills(w: Workspace, botId: string, { skills }: MigrationAgent, maker: string): void {
  // Starts with the names the bot has already, so an imported skill does not take one of them.
  const names = new Set(listSkills(w, botId).skills.map(({ name }) => name));
  for (const [at, skill] of skills.entries()) {
    const text = textOf(skill.instructions, 200_000);
    // A skill without instructions is left out, but still counts for the numbers below.
    if (!text) continue;
    const plain = slugify(textOf(skill.name, 60)) || `skill-${at + 1}`;
    // If "soup" is taken, the second skill in the list becomes "soup-2".
    const name = names.has(plain) ? `${plain}-${at + 1}` : plain;
    // Must happen within the loop, so that later skills of the same agent see this name as taken.
    names.add(name);
    const description = textOf(skill.description, 1000) || name;
    addSkill(w, botId, {
      name,
      text: skillFileText(name, description, text),
      source: maker,
      isEnabled: false,
    });
  }
}

/** Routines come over paused. Those that do not go by the clock stay as a note. */
export function bringRoutines(
  w: Workspace,
  botId: string,
  routines: ImportedRoutine[],
  maker: string,
): Routine[] {
  // Each routine goes into one of these two lists; only the ones in the first are returned.
  const brought: Routine[] = [];
  const others: string[] = [];
  for (const one of routines) {
    const [name, prompt] = [textOf(one.name, 80), textOf(one.prompt, 20_000)];
    const expression = textOf(one.schedule_cron, 100);
    // Needs both a schedule that can be parsed and a prompt. A routine with a schedule but no
    // prompt also ends up in the note.
    if (parseCron(expression) && prompt) {
      const wanted = textOf(one.timezone, 64);
      // A missing or unknown time zone is replaced by the one of the workspace.
      const timeZone = wanted && isTimeZone(wanted) ? wanted : timeZoneOf(w);
      const schedule = { type: 'cron', expression, timeZone };
      const fields = { botId, name: name || 'Routine', prompt, isEnabled: false, schedule };
      // The prompt is put on one line, so that each routine stays a single list item.
      brought.push(createRoutine(w, fields));
    } else others.push(`- **${name}**${prompt && ` — ${prompt.replace(/\s+/g, ' ')}`}`);
  }
  if (others.length === 0) return brought;
  const text = `# Work that began by events\n\n${others.join('\n')}\n`;
  const path = `memory/routines-from-${maker}.md`;
  changeNote(w, botId, { path, text: text.slice(0, 60_000), actor: 'user' });
  return brought;
}

/** Gives a bot what it can do as an agent of another assistant. Instructions that it has stay. */
export function teachBot(w: Workspace, botId: string, agent: MigrationAgent, maker: string): void {
  const instructions = textOf(agent.soul, 24_000);
  if (instructions && !findBot(w, botId).settings.instructions)
    changeBot(w, botId, { instructions });
  bringSkills(w, botId, agent, maker);
  bringRoutines(w, botId, agent.routines, maker);
}

/** Makes the bot that an agent of another assistant becomes. */
export function bringAgent(w: Workspace, agent: MigrationAgent, maker: string): Bot {
  needRoomForBot(w);
  // Picks the first colour no other bot has; once all are taken, the first of the list is used
  // again.
  const taken = listBots(w).map(({ settings }) => settings.color);
  const bot = createBot(w, {
    name: textOf(agent.name, 100),
    title: textOf(agent.title, 200) || undefined,
    description: textOf(agent.description, 4000) || undefined,
    color: AGENT_COLOURS.find((colour) => !taken.includes(colour)) ?? AGENT_COLOURS[0],
    modelSelection: usualModel(w),
    approvalMode: 'ask',
  });
  teachBot(w, bot.id, agent, maker);
  return bot;
}
