/*
 * Joins the trigger at the caret, the ranked suggestions and the list component into one popover
 * for a textarea. useTrigger follows the caret, rankSuggestions orders the items for its query,
 * and the list is rendered once its code has loaded and something matches. The caller passes key
 * events to onKeyDown and handles them itself only when that returns false. A taken suggestion
 * goes back through setValue, while useTrigger puts the caret in its place after the new text is
 * rendered.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useId, useState } from 'react';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { rankSuggestions } from './rankSuggestions';
import { insertSuggestion } from './trigger';
import type { SuggestionItem, SuggestionKind } from './types';
import { useLatePart } from './useLatePart';
import { useTrigger } from './useTrigger';

export type { SuggestionItem, SuggestionKind } from './types';

/**
 * Stays outside the hook to keep one identity: useLatePart has it among its effect dependencies,
 * so an inline function would rerun that effect on every render.
 */
const loadList = async () => (await import('./SuggestionList')).SuggestionList;

export interface ComposerPopoverOptions {
  textareaRef: RefObject<HTMLTextAreaElement | null>;
  value: string;
  setValue: (text: string) => void;
  items: (kind: SuggestionKind) => SuggestionItem[];
  /** Called once for each kind, when its trigger is first recognised. */
  onOpenKind?: (kind: SuggestionKind) => void;
  disabled?: boolean;
}

export interface ComposerPopover {
  open: boolean;
  /** Answers whether the pop-up took the key. */
  onKeyDown: (event: KeyboardEvent<HTMLTextAreaElement>) => boolean;
  element: ReactNode;
  activeId: string | undefined;
  listId: string;
  kind: SuggestionKind | null;
}

/** Suggestions for what is typed behind "/" and "@" in the composer. */
export function useComposerPopover(options: ComposerPopoverOptions): ComposerPopover {
  const { textareaRef, value, setValue, items } = options;
  const listId = useId();
  const { trigger, dismiss, placeCaret } = useTrigger(options);
  const List = useLatePart(loadList, trigger !== null);
  const topic = trigger && trigger.kind + trigger.query;
  const [chosen, setChosen] = useState<{ topic: string | null; index: number } | null>(null);

  // Stays empty until the list component has loaded. Otherwise Enter and the arrow keys would be
  // taken by a popover that is not on the screen.
  const offered = trigger && List ? rankSuggestions(items(trigger.kind), trigger.query) : [];
  // Guards the index below, which is -1 when nothing is offered.
  const isOpen = offered.length > 0;
  // Another query begins at its first suggestion.
  const index = Math.min(chosen?.topic === topic ? (chosen?.index ?? 0) : 0, offered.length - 1);

  function take(item: SuggestionItem | undefined) {
    if (!item || !trigger) return;
    const next = insertSuggestion(value, trigger, item.run ? '' : (item.insert ?? item.label));
    // An action leaves no text behind, so a lone space left after removing the trigger becomes an
    // empty field. The caret is then clamped, for example from 1 to 0.
    if (item.run && next.value === ' ') next.value = '';
    next.caret = Math.min(next.caret, next.value.length);
    // Must come before focus(), whose event makes useTrigger look at the old text again; the
    // remembered dismissal keeps the same trigger closed. The caret has to be recorded before the
    // new value renders, because it is applied only if both values match.
    dismiss();
    placeCaret(next);
    textareaRef.current?.focus();
    setValue(next.value);
    // Last, because it may take the focus.
    item.run?.();
  }

  function pressKey({ key, shiftKey }: KeyboardEvent): boolean {
    // Wraps at both ends. With 5 suggestions, up from 0 gives (-1 + 5) % 5 = 4, and down from 4
    // gives 5 % 5 = 0.
    const move = (to: number) =>
      setChosen({ topic, index: (to + offered.length) % offered.length });
    if (key === 'ArrowDown') move(index + 1);
    else if (key === 'ArrowUp') move(index - 1);
    else if ((key === 'Enter' || key === 'Tab') && !shiftKey) take(offered[index]);
    else if (key === 'Escape') dismiss();
    else return false;
    return true;
  }

  return {
    open: isOpen,
    onKeyDown(event) {
      // The order matters: pressKey already acts on the key, so a closed popover and keys of an
      // input method must be ruled out first.
      if (!isOpen || isComposingKey(event.nativeEvent) || !pressKey(event)) return false;
      event.preventDefault();
      if (event.key === 'Escape') event.stopPropagation();
      return true;
    },
    element: trigger && List && isOpen && (
      <List
        id={listId}
        kind={trigger.kind}
        items={offered}
        activeIndex={index}
        onActivate={(at) => setChosen({ topic, index: at })}
        onTake={take}
      />
    ),
    activeId: isOpen ? `${listId}-opt-${index}` : undefined,
    listId,
    kind: trigger?.kind ?? null,
  };
}
