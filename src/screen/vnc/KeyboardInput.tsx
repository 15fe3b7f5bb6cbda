import {
  type KeyboardEvent,
  type Ref,
  useEffect,
  useId,
  useImperativeHandle,
  useMemo,
  useRef,
} from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { createVncKeyboard, isExitShortcut, type SendKey } from './vncKeyboard';
import './KeyboardInput.css';

interface KeyboardInputProps {
  sendKey: SendKey;
  isOn: boolean;
  ref: Ref<{ focus(): void }>;
}

/**
 * An invisible text field that opens the on-screen keyboard and sends the typed keys to the
 * remote desktop. The hint below it names the keys that lead back to the buttons.
 */
export function KeyboardInput({ sendKey, isOn, ref }: KeyboardInputProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  const hintId = useId();
  const vncKeyboard = useMemo(() => createVncKeyboard(sendKey), [sendKey]);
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
    // React's `onBeforeInput` is not the native event, and does not fire before the insertion in
    // every browser.
    const handleBeforeInput = (event: InputEvent) => {
      const text = event.inputType === 'insertText' && event.data;
      if (text && vncKeyboard.typeText(text)) event.preventDefault();
    };
    input.addEventListener('beforeinput', handleBeforeInput);
    return () => input.removeEventListener('beforeinput', handleBeforeInput);
  }, [isOn, vncKeyboard]);

  const handleKeyDown = (event: KeyboardEvent) => {
    if (!isOn) return false;
    if (isExitShortcut(event)) {
      field.current?.blur();
      return true;
    }
    // The input method handles this key and delivers its text later.
    return !isComposingKey(event.nativeEvent) && vncKeyboard.pressKey(event);
  };
  const consumeIfSent = (event: KeyboardEvent, isSent: boolean) => {
    if (!isSent) return;
    event.preventDefault();
    event.stopPropagation();
  };
  const clear = (input: HTMLInputElement) => {
    input.value = '';
    vncKeyboard.releaseAll();
  };

  return (
    <>
      <input
        ref={field}
        className="vnc-keyboard"
        type="text"
        inputMode="text"
        aria-label={t('Ввод на удалённый экран')}
        aria-describedby={isOn ? hintId : undefined}
        tabIndex={isOn ? 0 : -1}
        autoComplete="off"
        autoCorrect="off"
        autoCapitalize="off"
        spellCheck={false}
        data-lpignore="true"
        data-1p-ignore="true"
        data-bwignore="true"
        data-form-type="other"
        onKeyDown={(event) => consumeIfSent(event, handleKeyDown(event))}
        onKeyUp={(event) => consumeIfSent(event, vncKeyboard.release(event))}
        onBlur={vncKeyboard.releaseAll}
        onPaste={(event) => event.preventDefault()}
        onCompositionUpdate={(event) => vncKeyboard.compose(event.data)}
        onCompositionEnd={(event) => {
          vncKeyboard.compose(event.data);
          vncKeyboard.endComposition();
          clear(event.currentTarget);
        }}
        // Clearing the field during a composition would abort it.
        onInput={(event) => {
          if (!(event.nativeEvent as InputEvent).isComposing) clear(event.currentTarget);
        }}
      />
      <p id={hintId} className="vnc-exit-hint" data-on={isOn}>
        {t('Клавиши работают на удалённом экране. Shift+F6 — вернуться к кнопкам')}
      </p>
    </>
  );
}
