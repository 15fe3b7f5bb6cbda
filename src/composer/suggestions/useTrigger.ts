import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { composerTriggerAt } from './trigger';
import type { SuggestionKind, Trigger } from './types';
import type { ComposerPopoverOptions } from './useComposerPopover';

/**
 * When the text field loses the focus, the suggestions close after this time. A press on a
 * control of the composer returns the focus before that.
 */
const blurDelayMs = 120;
const caretEvents = ['select', 'click', 'keyup', 'focus'];

const isSameTrigger = (one: Trigger, other: Trigger | null) =>
  one.kind === other?.kind && one.start === other.start;

/** Returns the trigger before the caret, unless the user has dismissed it. */
export function useTrigger({
  textareaRef,
  value,
  onOpenKind,
  disabled = false,
}: Pick<ComposerPopoverOptions, 'textareaRef' | 'value' | 'onOpenKind' | 'disabled'>) {
  const [trigger, setTrigger] = useState<Trigger | null>(null);
  const dismissed = useRef<Trigger | null>(null);
  const openedKinds = useRef(new Set<SuggestionKind>());
  const nextCaret = useRef<{ value: string; caret: number } | null>(null);

  const updateTrigger = useEffectEvent((text: string, isDisabled: boolean) => {
    const field = textareaRef.current;
    const hasCaret =
      field === document.activeElement && field?.selectionStart === field?.selectionEnd;
    const found =
      field && hasCaret && !isDisabled ? composerTriggerAt(text, field.selectionStart) : null;
    if (!found) dismissed.current = null;
    if (found && !openedKinds.current.has(found.kind)) {
      openedKinds.current.add(found.kind);
      onOpenKind?.(found.kind);
    }
    setTrigger(found && isSameTrigger(found, dismissed.current) ? null : found);
  });

  useLayoutEffect(() => {
    if (nextCaret.current?.value === value) {
      const { caret } = nextCaret.current;
      textareaRef.current?.setSelectionRange(caret, caret);
    }
    nextCaret.current = null;
    updateTrigger(value, disabled);
  }, [value, disabled, textareaRef]);

  const updateFromCaret = useEffectEvent(() => updateTrigger(value, disabled));
  useEffect(() => {
    const field = textareaRef.current;
    if (!field) return;
    let timer = 0;
    const onCaret = () => updateFromCaret();
    // A closing dialog restores the focus without the caret, and typing then has no effect.
    // Setting the selection restores the caret.
    const onFocus = () => field.setSelectionRange(field.selectionStart, field.selectionEnd);
    const onBlur = () => {
      window.clearTimeout(timer);
      timer = window.setTimeout(() => updateFromCaret(), blurDelayMs);
    };
    for (const name of caretEvents) field.addEventListener(name, onCaret);
    field.addEventListener('focus', onFocus);
    field.addEventListener('blur', onBlur);
    return () => {
      window.clearTimeout(timer);
      for (const name of caretEvents) field.removeEventListener(name, onCaret);
      field.removeEventListener('focus', onFocus);
      field.removeEventListener('blur', onBlur);
    };
  }, [textareaRef]);

  return {
    trigger,
    dismiss() {
      dismissed.current = trigger;
      setTrigger(null);
    },
    /** Sets where the caret goes once the text field contains `next.value`. */
    placeCaret(next: { value: string; caret: number }) {
      nextCaret.current = next;
    },
  };
}
