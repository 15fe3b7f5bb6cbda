export type SuggestionKind = '/' | '@';

export interface SuggestionItem {
  id: string;
  group: 'command' | 'skill' | 'bot' | 'file';
  label: string;
  hint?: string;
  /** The text that replaces the trigger. Defaults to the label. */
  insert?: string;
  /** Runs instead of inserting a text. */
  run?: () => void;
}

/** A typed "/" or "@" and the query after it. */
export interface Trigger {
  kind: SuggestionKind;
  query: string;
  start: number;
  /** The position of the caret. */
  end: number;
}
