import type { Language } from '../../../i18n/translate';
import type { ToolCategory } from '../types';

interface Entry {
  id: string;
  title: string;
  titleEn: string;
  category: ToolCategory;
  description: string;
  descriptionEn: string;
  /** The member of the data that the page reads first. */
  dataKey: string;
}

/** What a page of its own is made of. */
export interface TemplateSource<Texts extends { intro: string } = { intro: string }> extends Entry {
  /** Names of libraries besides the icons, as the canvas knows them. */
  library?: string;
  texts: Record<Language, Texts>;
  /** What the page shows until it gets data of the user's own. */
  sample: Record<Language, object[]>;
  /** What stands below the heading. */
  markup: (texts: Texts) => string;
  style?: string;
  scripts: string[];
}

export interface ToolTemplate extends Entry {
  /** The complete page. */
  html: (language: Language) => string;
}
