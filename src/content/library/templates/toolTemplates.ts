/*
 * Collects the template sources and gives each one an `html` function that builds its page in the
 * requested language.
 */
import { budget } from './budget';
import { flights } from './flights';
import { hotels } from './hotels';
import { itinerary } from './itinerary';
import { restaurants } from './restaurants';
import { toolTemplatePage } from './toolTemplatePage';
import type { TemplateSource, ToolTemplate } from './types';
import { villas } from './villas';

export type { ToolTemplate } from './types';

/**
 * The type parameter ties a source's texts to its own markup, and the result hides it, so
 * different templates fit in one array.
 */
const template = <Texts extends { intro: string }>(
  source: TemplateSource<Texts>,
): ToolTemplate => ({
  ...source,
  html: (language) => toolTemplatePage(source, language),
});

export const toolTemplates: ToolTemplate[] = [
  template(hotels),
  template(flights),
  template(itinerary),
  template(restaurants),
  template(budget),
  template(villas),
];
