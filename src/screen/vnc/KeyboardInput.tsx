import {
  type KeyboardEvent,
  type Ref,
  useEffect,
  useImperativeHandle,
  useMemo,
  useRef,
} from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { createTyping, type SendKey } from './typing';
import './KeyboardInput.css';

interface KeyboardInputProps {
  sendKey: SendKey;
  isOn: boolean;
  ref: Ref<{ focus(): void }>;
}

/** An unseen field: it raises the keyboard of a phone and passes on what is typed there. */
export function KeyboardInput({ sendKey, isOn, ref }: KeyboardInputProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  const typing = useMemo(() => createTyping(sendKey), [sendKey]);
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
      const text = event.inputType === 'insertText' && event.data;
      if (text && typing.write(text)) event.preventDefault();
    };
    input.addEventListener('beforeinput', insert);
    return () => input.removeEventListener('beforeinput', insert);
  }, [isOn, typing]);

  const press = (event: KeyboardEvent) => {
    // An input method has taken this key, and tells later what it makes of it.
    return isOn && !isComposingKey(event.nativeEvent) && typing.press(event);
  };
  const keep = (event: KeyboardEvent, isSent: boolean) => {
    if (!isSent) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const empty = (input: HTMLInputElement) => {
    input.value = '';
    typing.releaseAll();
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
      onKeyDown={(event) => keep(event, press(event))}
      onKeyUp={(event) => keep(event, typing.release(event))}
      onBlur={typing.releaseAll}
      onPaste={(event) => event.preventDefault()}
      onCompositionUpdate={(event) => typing.compose(event.data)}
      onCompositionEnd={(event) => {
        typing.compose(event.data);
        typing.endWord();
        empty(event.currentTarget);
      }}
      // Emptied sooner, an input method would lose its word.
      onInput={(event) => {
        if (!(event.nativeEvent as InputEvent).isComposing) empty(event.currentTarget);
      }}
    />
  );
}
