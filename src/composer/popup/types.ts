export type SuggestionKind = '/' | '@';

export interface SuggestionItem {
  id: string;
  group: 'command' | 'skill' | 'bot' | 'file';
  label: string;
  hint?: string;
  /** What replaces the typed trigger. */
  insert?: string;
  /** What happens instead of inserting a text. */
  run?: () => void;
}

/** The sign that asks for suggestions, and what was typed behind it. */
export interface Trigger {
  kind: SuggestionKind;
  query: string;
  start: number;
  /** The caret. */
  end: number;
}
