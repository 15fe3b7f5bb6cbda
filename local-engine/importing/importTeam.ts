import { isMemoryPath, MAIN_NOTE } from '../../src/engine/memoryPaths';
import {
  packageToMigration,
  readPackageLists,
} from '../../src/engine/migration/packageToMigration';
import { slugify } from '../../src/engine/migration/text';
import { BadInput } from '../base/http/apiError';
import { asFields, type Fields, getText } from '../base/http/input';
import { timeZoneOf } from '../base/texts/timeZone';
import type { Workspace } from '../context';
import { changeBot, publishBot, requireBot } from '../workspaces/bots/bots';
import { changeNote, MAIN_NOTE_LIMIT, truncateText } from '../workspaces/memory/memory';
import { createRoutine, type Routine } from '../workspaces/routines/routines';
import { isUsableSchedule, nextRunAfter } from '../workspaces/routines/schedule';
import { importAgent } from './importAgent';
import { findImportedBot, saveImportedAgent } from './importedAgents';
import { readOrigin } from './kova/moveBots';
import { writeStartingMemory, writeTopic } from './startingMemory';

const hasNextRun = (w: Workspace, schedule: Fields): boolean =>
  isUsableSchedule(schedule) && nextRunAfter(schedule, w.clock.now(), timeZoneOf(w)) !== null;

function importNotes(w: Workspace, botId: string, notes: Fields): void {
  for (const [path, text] of Object.entries(notes)) {
    if (typeof text !== 'string' || !text.trim()) continue;
    if (path === MAIN_NOTE) {
      const fitting = truncateText(text, {
        ...MAIN_NOTE_LIMIT,
        maxLines: 10_000,
        maxBytes: 200 * 1024,
      });
      changeNote(w, botId, { path, text: fitting, actor: 'user' });
      continue;
    }
    const name = path.replace(/^.*\//, '').replace(/\.md$/, '');
    const plain = isMemoryPath(path) ? name : slugify(name, 60) || 'notes';
    writeTopic(w, botId, plain, text.trimEnd().split('\n'));
  }
}

/**
 * Adds the bots of a package or of a backup to the existing ones. Their skills are switched off
 * until the user has checked them, and their routines are paused.
 */
export function importTeam(w: Workspace, value: Fields) {
  const document = packageToMigration(value, 'custom_other');
  const sources = readPackageLists(document.openkova_package_v2 ?? {});
  if (document.agents.length === 0) throw new BadInput('agents', 'are missing');
  const routines: Pick<Routine, 'id' | 'name'>[] = [];
  const lostRoutines = new Set(sources.routines);
  const bots = w.db.transaction(() =>
    document.agents.map((agent, at) => {
      const source = sources.agents[at] ?? {};
      const origin = readOrigin(w, source.moved_from);
      const known = origin && findImportedBot(w, origin);
      const ownRoutines = sources.routines.filter((one) => {
        const owner = getText(one, 'agent') || getText(one, 'bot') || getText(one, 'botId');
        return [agent.key, agent.name].includes(owner);
      });
      if (known) {
        for (const one of ownRoutines) lostRoutines.delete(one);
        return { id: known, name: requireBot(w, known).settings.name };
      }
      const name = getText(source, 'name') || 'Bot';
      const bot = importAgent(w, { ...agent, name, routines: [] }, 'package');
      if (origin) saveImportedAgent(w, origin, bot.id);
      const color = getText(asFields(source.appearance), 'color').slice(0, 40);
      if (color) changeBot(w, bot.id, { color });
      const notes = asFields(asFields(source.seed).memory);
      importNotes(w, bot.id, notes);
      if (Object.keys(notes).length === 0) {
        writeStartingMemory(w, bot.id, agent.passport.cards, 'package');
      }
      for (const one of ownRoutines) {
        const schedule = asFields(one.schedule);
        if (!hasNextRun(w, schedule)) continue;
        lostRoutines.delete(one);
        const [name, prompt] = [getText(one, 'name').slice(0, 80), getText(one, 'prompt')];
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
    skipped: [...lostRoutines].map((one) => ({ name: getText(one, 'name') })),
  };
}
