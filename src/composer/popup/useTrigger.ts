import { useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { composerTriggerAt } from './trigger';
import type { SuggestionKind, Trigger } from './types';
import type { ComposerPopoverOptions } from './useComposerPopover';

/** Long enough for the focus to come back, as after a press on a control of the composer. */
const blurPauseMs = 120;
const caretEvents = ['select', 'click', 'keyup', 'focus'];

const isSame = (one: Trigger, other: Trigger | null) =>
  one.kind === other?.kind && one.start === other.start;

/** The trigger behind which the caret of the field stands, unless the user has dismissed it. */
export function useTrigger({
  textareaRef,
  value,
  onOpenKind,
  disabled = false,
}: Pick<ComposerPopoverOptions, 'textareaRef' | 'value' | 'onOpenKind' | 'disabled'>) {
  const [trigger, setTrigger] = useState<Trigger | null>(null);
  const dismissed = useRef<Trigger | null>(null);
  const announced = useRef(new Set<SuggestionKind>());
  const placed = useRef<{ value: string; caret: number } | null>(null);

  const follow = useEffectEvent((text: string, isOff: boolean) => {
    const field = textareaRef.current;
    const hasCaret =
      field === document.activeElement && field?.selectionStart === field?.selectionEnd;
    const found =
      field && hasCaret && !isOff ? composerTriggerAt(text, field.selectionStart) : null;
    if (!found) dismissed.current = null;
    if (found && !announced.current.has(found.kind)) {
      announced.current.add(found.kind);
      onOpenKind?.(found.kind);
    }
    setTrigger(found && isSame(found, dismissed.current) ? null : found);
  });

  useLayoutEffect(() => {
    if (placed.current?.value === value) {
      const { caret } = placed.current;
      textareaRef.current?.setSelectionRange(caret, caret);
    }
    placed.current = null;
    follow(value, disabled);
  }, [value, disabled, textareaRef]);

  const followCaret = useEffectEvent(() => follow(value, disabled));
  useEffect(() => {
    const field = textareaRef.current;
    if (!field) return;
    let timer = 0;
    const onCaret = () => followCaret();
    // A window that closes gives the focus back without the caret, and no key would write.
    const onFocus = () => field.setSelectionRange(field.selectionStart, field.selectionEnd);
    const onBlur = () => {
      window.clearTimeout(timer);
      timer = window.setTimeout(() => followCaret(), blurPauseMs);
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
    /** Where the caret goes with the next text. */
    placeCaret(next: { value: string; caret: number }) {
      placed.current = next;
    },
  };
}
