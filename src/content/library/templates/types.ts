import type { Language } from '../../../i18n/translate';
import type { ToolCategory } from '../types';

interface TemplateInfo {
  id: string;
  title: string;
  titleEn: string;
  category: ToolCategory;
  description: string;
  descriptionEn: string;
  /** The property of the passed data that holds the page's items. */
  dataKey: string;
}

/** The parts from which the page of a template is built. */
export interface TemplateSource<Texts extends { intro: string } = { intro: string }>
  extends TemplateInfo {
  /** The id of a sandbox library that the page needs in addition to the icons. */
  library?: string;
  texts: Record<Language, Texts>;
  /** The example data that the page shows until it receives the user's data. */
  sample: Record<Language, object[]>;
  /** Returns the HTML below the heading. */
  markup: (texts: Texts) => string;
  style?: string;
  scripts: string[];
}

export interface ToolTemplate extends TemplateInfo {
  /** Returns the complete HTML page. */
  html: (language: Language) => string;
}
