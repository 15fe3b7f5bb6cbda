/*
 * Turns a package or a backup into bots of the workspace and reports what it brought. The value is
 * read twice: as a migration document, whose agents are the bots to create, and as plain source
 * lists, matched to the agents by position, for colour, origin, notes and routines. Bots, notes
 * and routines are written in one transaction, and the bots are published after it.
 */
import { isMemoryPath, MAIN_NOTE } from '../../src/engine/memoryPaths';
import { listsOf, packageToMigration } from '../../src/engine/migration/fromPackage';
import { slugify } from '../../src/engine/migration/text';
import { asFields, type Fields, textIn } from '../base/http/input';
import { BadInput } from '../base/http/refusal';
import { timeZoneOf } from '../base/words/timeZone';
import type { Workspace } from '../context';
import { changeBot, findBot, publishBot } from '../homes/bots/bots';
import { BUDGET, changeNote, cutToBudget } from '../homes/memory/memory';
import { createRoutine, type Routine } from '../homes/routines/routines';
import { nextRunAfter } from '../homes/routines/schedule';
import { bringAgent } from './bringAgent';
import { findImported, noteImported } from './importedAgents';
import { originOf } from './predecessor/moveBots';
import { writeStartingMemory, writeTopic } from './startingMemory';

/** Whether the engine can plan a run by it. */
function hasNextRun(w: Workspace, schedule: Fields): boolean {
  try {
    // A missing next run becomes NaN, so it is refused like any other time that is not finite.
    return Number.isFinite(nextRunAfter(schedule, w.clock.now(), timeZoneOf(w)) ?? Number.NaN);
  } catch {
    // A schedule that makes the planner throw only loses its own routine, not the whole import.
    return false;
  }
}

function installNotes(w: Workspace, botId: string, notes: Fields): void {
  for (const [path, text] of Object.entries(notes)) {
    if (typeof text !== 'string' || !text.trim()) continue;
    if (path === MAIN_NOTE) {
      // Only the limits for lines and bytes are replaced, by 10,000 and 204,800; other limits in
      // BUDGET still hold.
      const fitting = cutToBudget(text, { ...BUDGET, maxLines: 10_000, maxBytes: 200 * 1024 });
      changeNote(w, botId, { path, text: fitting, actor: 'user' });
      continue;
    }
    // A path such as "notes/Tea.md" gives the name "Tea", which is kept only if the path is a
    // memory path.
    const name = path.replace(/^.*\//, '').replace(/\.md$/, '');
    const plain = isMemoryPath(path) ? name : slugify(name, 60) || 'notes';
    writeTopic(w, botId, plain, text.trimEnd().split('\n'));
  }
}

/** Adds the bots of a package or of a backup beside those that are there. Their skills wait for a
 * look at them, their routines stand still. */
export function installTeam(w: Workspace, value: Fields) {
  const document = packageToMigration(value, 'custom_other');
  const sources = listsOf(document.openkova_package_v2 ?? {});
  if (document.agents.length === 0) throw new BadInput('agents', 'are missing');
  const routines: Pick<Routine, 'id' | 'name'>[] = [];
  const bots = w.db.transaction(() =>
    document.agents.map((agent, at) => {
      const source = sources.agents[at] ?? {};
      const origin = originOf(w, source.moved_from);
      const known = origin && findImported(w, origin);
      // A bot that came earlier is returned as it is: its colour, notes and routines are not
      // touched.
      if (known) return { id: known, name: findBot(w, known).settings.name };
      const name = textIn(source, 'name') || 'Bot';
      // The agent is brought without routines, because the loop below creates them switched off.
      const bot = bringAgent(w, { ...agent, name, routines: [] }, 'package');
      if (origin) noteImported(w, origin, bot.id);
      const color = textIn(asFields(source.appearance), 'color').slice(0, 40);
      if (color) changeBot(w, bot.id, { color });
      const notes = asFields(asFields(source.seed).memory);
      installNotes(w, bot.id, notes);
      // The cards are used only if the package has no notes at all, so the same facts are not
      // written twice.
      if (Object.keys(notes).length === 0) {
        writeStartingMemory(w, bot.id, agent.passport.cards, 'package');
      }
      for (const one of sources.routines) {
        const owner = textIn(one, 'agent') || textIn(one, 'bot') || textIn(one, 'botId');
        const schedule = asFields(one.schedule);
        // The owner may be given as key or as name, and routines that cannot be planned are left
        // out.
        if (![agent.key, agent.name].includes(owner) || !hasNextRun(w, schedule)) continue;
        const [name, prompt] = [textIn(one, 'name').slice(0, 80), textIn(one, 'prompt')];
        const fields = { botId: bot.id, name, prompt: prompt.slice(0, 20_000), schedule };
        routines.push(createRoutine(w, { ...fields, isEnabled: false }));
      }
      return { id: bot.id, name: bot.settings.name };
    }),
  );
  for (const { id } of bots) publishBot(w, id);
  return {
    bots,
    routines: routines.map(({ id, name }) => ({ id, name })),
    offeredSkills: document.agents.flatMap(({ skills }) => skills.map(({ name }) => name)),
    skipped: [],
  };
}
