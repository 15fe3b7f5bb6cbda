/*
 * Connects the suggestion popover to the composer's text field and to the stores that feed it. The
 * popover reads and writes the field's text, while this component supplies the items for "/" and
 * "@". Information flows back to the field in two ways: the key handler through a shared ref, and
 * the ARIA attributes through onChange. Without a selected thread the popover is disabled.
 */
import { type RefObject, useLayoutEffect } from 'react';
import { useStore } from '../../shell/kit/useStore';
import { mentionSuggestions, type SlashWays, slashSuggestions } from '../suggestions';
import type { ComposerParts } from '../types';
import { type ComposerPopover, useComposerPopover } from './useComposerPopover';

export interface OpenSuggestions {
  'aria-controls': string | undefined;
  'aria-activedescendant': string | undefined;
}

interface ComposerSuggestionsProps {
  parts: ComposerParts;
  ways: SlashWays;
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  write: (text: string) => void;
  /** Where the field finds out whether the suggestions take a key. */
  keys: RefObject<ComposerPopover['onKeyDown'] | null>;
  /** Hears what the field has to say about the open list. */
  onChange: (open: OpenSuggestions) => void;
}

/** What "/" and "@" offer in the text field. */
export function ComposerSuggestions({
  parts: { engine, workspaceStore },
  ways,
  field,
  text,
  write,
  keys,
  onChange,
}: ComposerSuggestionsProps) {
  // Subscribes to whether there is a selection, which is all that rendering needs; the selection
  // itself is read when a list opens.
  const hasThread = useStore(engine, (state) => state.selection !== null);
  // The open suggestions grow when the skills arrive.
  useStore(workspaceStore, (state) => state.skills);
  const { element, open, listId, activeId, onKeyDown } = useComposerPopover({
    textareaRef: field,
    value: text,
    setValue: write,
    items(kind) {
      // Reads the state at the time of the call, so the items reflect the current bots and
      // messages.
      const { bots, selectedBot, selectedMessages } = engine.get();
      return kind === '/'
        ? slashSuggestions(workspaceStore.get().skills, ways)
        : mentionSuggestions(bots, selectedBot?.id, selectedMessages);
    },
    onOpenKind(kind) {
      const { selection } = engine.get();
      // The list does not wait for the load: it starts with the skills already in the store.
      if (kind === '/' && selection)
        void workspaceStore.loadSkills(selection.botId, selection.threadId);
    },
    disabled: !hasThread,
  });
  // Has no dependency list, so after every render the ref holds the handler that belongs to the
  // current items and active entry. An older handler would act on a list that is no longer shown.
  useLayoutEffect(() => {
    keys.current = onKeyDown;
  });
  // Undefined while closed, so that aria-controls does not name a list that is not there.
  const controls = open ? listId : undefined;
  // The parent should pass a stable onChange. A new function on each render would report again
  // each time, and a parent that keeps the reported object in state would then render without end.
  useLayoutEffect(
    () => onChange({ 'aria-controls': controls, 'aria-activedescendant': activeId }),
    [controls, activeId, onChange],
  );
  return element;
}
