import { type KeyboardEvent, type Ref, useEffect, useImperativeHandle, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { keysymFor } from './keysyms';
import './KeyboardInput.css';

interface KeyboardInputProps {
  sendKey: (keysym: number, code: string | null, isDown: boolean) => void;
  isOn: boolean;
  ref: Ref<{ focus(): void }>;
}

/** An unseen field: it raises the keyboard of a phone and passes on what is typed there. */
export function KeyboardInput({ sendKey, isOn, ref }: KeyboardInputProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  /** The text of a key that was passed on comes once more, as an insertion. */
  const isPressed = useRef(false);
  useImperativeHandle(ref, () => ({
    focus: () => field.current?.focus({ preventScroll: true }),
  }));

  useEffect(() => {
    const input = field.current;
    if (!input) return;
    if (!isOn) {
      input.blur();
      input.value = '';
      return;
    }
    // React has no event that comes before a text is inserted on every browser.
    const insert = (event: InputEvent) => {
      if (event.inputType !== 'insertText' || !event.data || isPressed.current) return;
      event.preventDefault();
      for (const character of event.data) {
        const keysym = keysymFor(character);
        if (keysym === null) continue;
        sendKey(keysym, null, true);
        sendKey(keysym, null, false);
      }
    };
    input.addEventListener('beforeinput', insert);
    return () => input.removeEventListener('beforeinput', insert);
  }, [isOn, sendKey]);

  const pass = (event: KeyboardEvent, isDown: boolean) => {
    const keysym = keysymFor(event.key);
    if (keysym === null || !isOn) return;
    event.preventDefault();
    event.stopPropagation();
    isPressed.current = isDown;
    sendKey(keysym, event.code || null, isDown);
  };

  return (
    <input
      ref={field}
      className="vnc-keyboard"
      type="text"
      inputMode="text"
      aria-label={t('Ввод на удалённый экран')}
      tabIndex={isOn ? 0 : -1}
      autoComplete="off"
      autoCorrect="off"
      autoCapitalize="off"
      spellCheck={false}
      data-lpignore="true"
      data-1p-ignore="true"
      data-bwignore="true"
      data-form-type="other"
      onKeyDown={(event) => pass(event, true)}
      onKeyUp={(event) => pass(event, false)}
      onPaste={(event) => event.preventDefault()}
      onInput={(event) => {
        event.currentTarget.value = '';
        isPressed.current = false;
      }}
    />
  );
}
