/*
 * Shows suggestions for the trigger before the caret and puts the chosen one into the text.
 * `useTrigger` supplies the trigger, `rankSuggestions` filters and orders the items for its query,
 * and the list is drawn only when some are left. Keys of the text field go through `onKeyDown`
 * first, and the caller may use a key itself only when that returns false. A choice ends in
 * `select`, which changes the text with `setValue` and leaves the caret to `useTrigger`.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useId, useState } from 'react';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { insertSuggestion } from './trigger';
import type { SuggestionItem, SuggestionKind } from './types';
import { useLazyComponent } from './useLazyComponent';
import { useTrigger } from './useTrigger';

/**
 * Must stay above every score of a real match, because `rankSuggestions` keeps only lower scores.
 */
const noMatch = 4;

/**
 * Expects `query` in lower case, since only the label and the hint are converted here. For the
 * label "Open new-file", "op" scores 0, "fi" scores 1 and "ile" scores 2.
 */
function getMatchScore({ label, hint = '' }: SuggestionItem, query: string): number {
  const name = label.toLocaleLowerCase();
  if (name.startsWith(query)) return 0;
  if (name.split(/[\s\-_.]+/).some((word) => word.startsWith(query))) return 1;
  if (name.includes(query)) return 2;
  return hint.toLocaleLowerCase().includes(query) ? 3 : noMatch;
}

/** Sorts the suggestions by how well they match. Equal matches keep their order. */
export function rankSuggestions(
  items: SuggestionItem[],
  query: string,
  limit = 8,
): SuggestionItem[] {
  const wanted = query.trim().toLocaleLowerCase();
  if (!wanted) return items.slice(0, limit);
  return items
    .map((item) => ({ item, score: getMatchScore(item, wanted) }))
    .filter(({ score }) => score < noMatch)
    .sort((a, b) => a.score - b.score)
    .slice(0, limit)
    .map(({ item }) => item);
}

export type { SuggestionItem, SuggestionKind } from './types';

const loadList = async () => (await import('./SuggestionList')).SuggestionList;

export interface ComposerPopoverOptions {
  textareaRef: RefObject<HTMLTextAreaElement | null>;
  value: string;
  setValue: (text: string) => void;
  items: (kind: SuggestionKind) => SuggestionItem[];
  /** Called when a trigger of this kind is typed for the first time. */
  onOpenKind?: (kind: SuggestionKind) => void;
  disabled?: boolean;
}

export interface ComposerPopover {
  open: boolean;
  /** Returns true if the popover has handled the key. */
  onKeyDown: (event: KeyboardEvent<HTMLTextAreaElement>) => boolean;
  element: ReactNode;
  activeId: string | undefined;
  listId: string;
  kind: SuggestionKind | null;
}

export function useComposerPopover(options: ComposerPopoverOptions): ComposerPopover {
  const { textareaRef, value, setValue, items } = options;
  const listId = useId();
  const { trigger, dismiss, placeCaret } = useTrigger(options);
  const List = useLazyComponent(loadList, trigger !== null);
  const triggerKey = trigger && trigger.kind + trigger.query;
  const [activeItem, setActiveItem] = useState<{ topic: string | null; index: number } | null>(
    null,
  );

  const suggestions = trigger && List ? rankSuggestions(items(trigger.kind), trigger.query) : [];
  // Without suggestions the index below becomes -1, so this flag has to be checked before the
  // index is used.
  const isOpen = suggestions.length > 0;
  // The selection starts at the first suggestion again when the query changes.
  const index = Math.min(
    activeItem?.topic === triggerKey ? (activeItem?.index ?? 0) : 0,
    suggestions.length - 1,
  );

  function select(item: SuggestionItem | undefined) {
    if (!item || !trigger) return;
    const next = insertSuggestion(value, trigger, item.run ? '' : (item.insert ?? item.label));
    // An item with a command inserts no text, so a lone space would be all that is left. The field
    // is emptied instead, and the next line moves the caret back to 0.
    if (item.run && next.value === ' ') next.value = '';
    next.caret = Math.min(next.caret, next.value.length);
    dismiss();
    // Has to be stored before the new value is rendered: the layout effect in `useTrigger` applies
    // the caret only if the stored value equals the rendered one.
    placeCaret(next);
    textareaRef.current?.focus();
    setValue(next.value);
    // Runs last, because the command may move the focus.
    item.run?.();
  }

  function handleKey({ key, shiftKey }: KeyboardEvent): boolean {
    // Adding the length avoids a negative index. With 5 suggestions, moving up from 0 gives (-1 +
    // 5) % 5 = 4, and moving down from 4 gives 10 % 5 = 0.
    const move = (to: number) =>
      setActiveItem({ topic: triggerKey, index: (to + suggestions.length) % suggestions.length });
    if (key === 'ArrowDown') move(index + 1);
    else if (key === 'ArrowUp') move(index - 1);
    else if ((key === 'Enter' || key === 'Tab') && !shiftKey) select(suggestions[index]);
    else if (key === 'Escape') dismiss();
    else return false;
    return true;
  }

  return {
    open: isOpen,
    onKeyDown(event) {
      // `handleKey` comes last because it already acts on the key, so the other two checks must
      // rule the key out before it.
      if (!isOpen || isComposingKey(event.nativeEvent) || !handleKey(event)) return false;
      event.preventDefault();
      // Outer elements must not react to the same Escape that closed the suggestions.
      if (event.key === 'Escape') event.stopPropagation();
      return true;
    },
    element: trigger && List && isOpen && (
      <List
        id={listId}
        kind={trigger.kind}
        items={suggestions}
        activeIndex={index}
        onActivate={(at) => setActiveItem({ topic: triggerKey, index: at })}
        onSelect={select}
      />
    ),
    activeId: isOpen ? `${listId}-opt-${index}` : undefined,
    listId,
    kind: trigger?.kind ?? null,
  };
}
