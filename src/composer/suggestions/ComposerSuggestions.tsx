import { type RefObject, useLayoutEffect } from 'react';
import { useStore } from '../../shell/kit/useStore';
import type { ComposerParts } from '../types';
import { getSlashSuggestions, mentionSuggestions, type SlashCommands } from './getSuggestions';
import { type ComposerPopover, useComposerPopover } from './useComposerPopover';

export interface SuggestionAria {
  'aria-controls': string | undefined;
  'aria-activedescendant': string | undefined;
}

interface ComposerSuggestionsProps {
  parts: ComposerParts;
  slashCommands: SlashCommands;
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  setText: (text: string) => void;
  /**
   * Set to the key handler of the suggestion list. The text field calls it before its own
   * handler.
   */
  keyHandler: RefObject<ComposerPopover['onKeyDown'] | null>;
  /** Called with the ARIA attributes that the text field needs for the open list. */
  onChange: (open: SuggestionAria) => void;
}

/** The suggestions for "/" and "@" in the text field. */
export function ComposerSuggestions({
  parts: { engine, workspaceStore },
  slashCommands,
  field,
  text,
  setText,
  keyHandler,
  onChange,
}: ComposerSuggestionsProps) {
  const hasThread = useStore(engine, (state) => state.selection !== null);
  // Re-renders the open suggestions when the skills have loaded.
  useStore(workspaceStore, (state) => state.skills);
  const { element, open, listId, activeId, onKeyDown } = useComposerPopover({
    textareaRef: field,
    value: text,
    setValue: setText,
    items(kind) {
      const { bots, selectedBot, selectedMessages } = engine.get();
      return kind === '/'
        ? getSlashSuggestions(workspaceStore.get().skills, slashCommands)
        : mentionSuggestions(bots, selectedBot?.id, selectedMessages);
    },
    onOpenKind(kind) {
      const { selection } = engine.get();
      if (kind === '/' && selection)
        void workspaceStore.loadSkills(selection.botId, selection.threadId);
    },
    disabled: !hasThread,
  });
  useLayoutEffect(() => {
    keyHandler.current = onKeyDown;
  });
  const controls = open ? listId : undefined;
  useLayoutEffect(
    () => onChange({ 'aria-controls': controls, 'aria-activedescendant': activeId }),
    [controls, activeId, onChange],
  );
  return element;
}
