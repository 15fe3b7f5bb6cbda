/*
 * Offers ready-made bots from Markdown files that are bundled with the engine, and creates bots
 * from them. The front matter of a file holds the short texts and its body the instructions, while
 * `skillsByPreset` decides which presets exist and in which order. `createBotFromPreset` merges a
 * preset with the user's settings, then adds skills and a greeting to the new bot.
 */
import { notFound } from '../../base/http/apiError';
import { fillTemplate, languageOf } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { hasFeature } from '../settings/storedConfig';
import { assignSkills } from '../skills/skillsLibrary';
import { readFrontMatter, withoutFrontMatter } from '../skills/skillText';
import { addMessage } from '../threads/messages';
import { type Bot, type BotSettings, createBot } from './bots';

/** The texts of the presets: `./presets/<language>/<id>.md`. */
const presetTexts = import.meta.glob<string>('./presets/*/*.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});

/**
 * The skills that each preset gets from the shared library. The presets are offered in this
 * order.
 */
const skillsByPreset: Record<string, string[]> = {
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
  /** The first message of the bot. */
  greeting: string;
  /**
   * The body of the file, without its front matter.
   */
  instructions: string;
}

export const listPresets = (w: Workspace): Preset[] =>
  Object.keys(skillsByPreset).map((id) => {
    // An id without a file in this language is still listed, with its texts read from an empty
    // string.
    const text = presetTexts[`./presets/${languageOf(w)}/${id}.md`] ?? '';
    return {
      id,
      name: readFrontMatter(text, 'name'),
      title: readFrontMatter(text, 'title'),
      description: readFrontMatter(text, 'description'),
      greeting: readFrontMatter(text, 'greeting'),
      instructions: withoutFrontMatter(text),
    };
  });

export function requirePreset(w: Workspace, id: string): Preset {
  const preset = listPresets(w).find((one) => one.id === id);
  if (!preset) throw notFound('preset');
  return preset;
}

/** Texts that the user has entered take precedence over those of the preset. */
export function createBotFromPreset(w: Workspace, preset: Preset, settings: BotSettings): Bot {
  // One transaction covers all steps, so a failure in the skills or the greeting leaves no
  // half-made bot behind.
  return w.db.transaction(() => {
    // `||` is used because the user's texts may be empty and not just missing: a description of
    // two spaces is trimmed to `''` and gives way to that of the preset. A preset has no model, so
    // `settings` must bring one.
    const bot = createBot(w, {
      ...settings,
      title: settings.title || preset.title,
      description: settings.description?.trim() || preset.description,
      instructions: settings.instructions?.trim() || preset.instructions,
    });
    if (hasFeature(w, 'skillsLibrary')) assignSkills(w, bot.id, skillsByPreset[preset.id] ?? []);
    // The greeting needs the id of the main thread, which exists only after `createBot`.
    const text = fillTemplate(preset.greeting, { name: settings.name });
    addMessage(w, bot.threadId, { role: 'bot', text });
    return bot;
  });
}
