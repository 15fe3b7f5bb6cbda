import { notFound } from '../../base/http/refusal';
import { fill, languageOf } from '../../base/words/language';
import type { Workspace } from '../../context';
import { hasFeature } from '../settings/storedConfig';
import { giveSkills } from '../skills/skillsLibrary';
import { readHead, withoutHead } from '../skills/skillText';
import { addMessage } from '../threads/messages';
import { type Bot, type BotSettings, createBot } from './bots';

/** What a bot may start with: `./presets/<language>/<id>.md`. */
const files = import.meta.glob<string>('./presets/*/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/** In the order in which they are offered, each with the shared skills that fit it. */
const firstSkills: Record<string, string[]> = {
  planner: ['weekly-plan', 'meeting-notes'],
  writer: ['clear-letter'],
  researcher: ['compare-offers'],
  tutor: ['learn-a-topic'],
  analyst: ['compare-offers'],
  mail: ['clear-letter'],
  developer: [],
  partner: ['compare-offers'],
};

export interface Preset {
  id: string;
  name: string;
  title: string;
  description: string;
  /** The first thing that the bot says. */
  greeting: string;
  instructions: string;
}

/** The starters for new bots in the language of the page. */
export const listPresets = (w: Workspace): Preset[] =>
  Object.keys(firstSkills).map((id) => {
    const text = files[`./presets/${languageOf(w)}/${id}.md`] ?? '';
    return {
      id,
      name: readHead(text, 'name'),
      title: readHead(text, 'title'),
      description: readHead(text, 'description'),
      greeting: readHead(text, 'greeting'),
      instructions: withoutHead(text),
    };
  });

export function findPreset(w: Workspace, id: string): Preset {
  const preset = listPresets(w).find((one) => one.id === id);
  if (!preset) throw notFound('preset');
  return preset;
}

/** A new bot that knows its work from its first word on. What the user says of it counts more. */
export function createFromPreset(w: Workspace, preset: Preset, settings: BotSettings): Bot {
  return w.db.transaction(() => {
    const bot = createBot(w, {
      ...settings,
      title: settings.title || preset.title,
      description: settings.description?.trim() || preset.description,
      instructions: settings.instructions?.trim() || preset.instructions,
    });
    if (hasFeature(w, 'skillsLibrary')) giveSkills(w, bot.id, firstSkills[preset.id] ?? []);
    const text = fill(preset.greeting, { name: settings.name });
    addMessage(w, bot.threadId, { role: 'bot', text });
    return bot;
  });
}
