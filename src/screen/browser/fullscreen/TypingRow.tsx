/*
 * Collects text in a local field and passes it to the page as input events through the driver. The
 * field is uncontrolled: every way of sending or discarding text goes through consumeText, which
 * reads and empties it in one step. Two settings shape the field, the keyboard hint and the secret
 * mode, and the secret mode also follows the field pressed in the page. A short status message
 * confirms what was sent or which hint is now active.
 */
import { Keyboard } from 'lucide-react';
import { type FormEvent, type InputHTMLAttributes, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { currentLanguage } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { preventFocusLoss } from '../../../shell/kit/preventFocusLoss';
import { DoneHandBackButton } from '../DoneHandBackButton';
import { keyPressInputs, textInputs } from '../pageInput';
import type { BrowserStream } from '../useBrowserStream';
import { usePressedField } from '../usePressedField';
import type { Steering } from '../useSteering';

/**
 * "ru" and "en" double as the field's lang attribute. "2fa" is not a language, so secretInputProps
 * replaces it with "en".
 */
type KeyboardHint = 'ru' | 'en' | '2fa';

/**
 * Cycles ru, en, 2fa and back to ru. The Record type makes the compiler demand a successor for
 * each hint that is added.
 */
const nextHint: Record<KeyboardHint, KeyboardHint> = { ru: 'en', en: '2fa', '2fa': 'ru' };

const nextKeyboardHint = (hint: KeyboardHint): KeyboardHint => nextHint[hint];

/**
 * The input attributes that select the phone's keyboard and keep the browser from storing the
 * text.
 */
function secretInputProps(
  hint: KeyboardHint,
  isSecret: boolean,
): InputHTMLAttributes<HTMLInputElement> {
  // Independent of isSecret: the "2fa" hint alone gives a numeric keyboard and "one-time-code",
  // but the digits stay readable because the type is still "text".
  const isCode = hint === '2fa';
  return {
    type: isSecret ? 'password' : 'text',
    inputMode: isCode ? 'numeric' : 'text',
    autoComplete: isSecret || isCode ? 'one-time-code' : 'off',
    lang: isCode ? 'en' : hint,
    autoCapitalize: 'off',
    autoCorrect: 'off',
    spellCheck: false,
    enterKeyHint: 'send',
  };
}

const FLASH_MS = 1400;

interface TypingRowProps {
  stream: BrowserStream;
  steering: Steering;
}

/** Sends typed text and keys to the page. The text is never stored. */
export function TypingRow({ stream, steering }: TypingRowProps) {
  const { t } = useI18n();
  const { driver } = stream;
  const field = useRef<HTMLInputElement>(null);
  // The interface language only sets the first hint. Changing the language later leaves the chosen
  // hint alone.
  const [hint, setHint] = useState<KeyboardHint>(currentLanguage);
  const [isSecret, setIsSecret] = useState(false);
  // An empty string means that no message is shown.
  const [flash, setFlash] = useState('');

  // A different message cancels the old timer and gets its full time. Setting the same message
  // again changes no state, so the first timer keeps running.
  useEffect(() => {
    if (flash === '') return;
    const timer = setTimeout(() => setFlash(''), FLASH_MS);
    return () => clearTimeout(timer);
  }, [flash]);

  usePressedField(stream, {
    input: field,
    sendText,
    // Going from a readable to a secret field keeps the typed text, which is then masked. Only the
    // opposite direction has to clear it.
    onPress(pressed) {
      // Clears a typed secret before the field becomes readable.
      if (isSecret && !pressed.isSecret) consumeText();
      setIsSecret(pressed.isSecret);
    },
  });

  /**
   * Returns the typed text and clears the field. The text is only in the DOM and not in React
   * state, because it may be a secret.
   */
  function consumeText(): string {
    const text = field.current?.value ?? '';
    if (field.current) field.current.value = '';
    return text;
  }

  // An empty field sends nothing and shows no message, so the Enter button can call this
  // unconditionally. Spaces count as text and are sent.
  function sendText(): void {
    const text = consumeText();
    if (text === '') return;
    for (const input of textInputs(text)) driver?.input(input);
    // Shows the number of characters and not the text, which may be secret. Spreading counts code
    // points: "a👍" gives 2, although its length is 3.
    setFlash(t('Отправлено символов: {value0}', { value0: [...text].length }));
  }

  // Without preventDefault the browser would submit the form itself and load a new document.
  function submit(event: FormEvent): void {
    event.preventDefault();
    sendText();
  }

  const formatHintLabel = (shown: KeyboardHint) =>
    t('Подсказка клавиатуры: {value0}', { value0: shown.toUpperCase() });

  function changeHint(): void {
    // Kept in a variable because hint still has its old value for the rest of this call, and the
    // message must name the new one.
    const next = nextKeyboardHint(hint);
    setHint(next);
    setFlash(formatHintLabel(next));
  }

  // Acts on the page and leaves the local field untouched, so Backspace here erases nothing that
  // is still waiting to be sent.
  function pressKey(key: string): void {
    for (const input of keyPressInputs(key)) driver?.input(input);
  }

  const secretLabel = t('Секретный ввод: пароль или код (не сохраняется)');
  // Affects only the placeholder. Masking and the accessible label depend on isSecret alone.
  const isForSecret = isSecret || hint === '2fa';
  const placeholder = isForSecret ? t('Пароль или код 2FA…') : t('Текст для страницы…');
  return (
    <>
      {flash && (
        <p className="r13-flash" role="status">
          {flash}
        </p>
      )}
      <form className="r13-typing" onSubmit={submit}>
        <Button
          className="r13-hint"
          aria-label={formatHintLabel(hint)}
          title={formatHintLabel(hint)}
          onPointerDown={preventFocusLoss}
          onClick={changeHint}
        >
          <Keyboard aria-hidden="true" />
          {hint.toUpperCase()}
        </Button>
        <input
          {...secretInputProps(hint, isSecret)}
          ref={field}
          className="text-input"
          placeholder={placeholder}
          aria-label={isSecret ? secretLabel : t('Текст для страницы…')}
        />
        <IconButton
          variant="secondary"
          label={secretLabel}
          aria-pressed={isSecret}
          onPointerDown={preventFocusLoss}
          onClick={() => {
            // Clears in both directions, so switching the mode off cannot reveal a secret that was
            // typed while it was on.
            consumeText();
            setIsSecret(!isSecret);
          }}
        >
          🔒
        </IconButton>
        <IconButton
          type="submit"
          variant="secondary"
          label={t('Отправить текст')}
          onPointerDown={preventFocusLoss}
        >
          ➤
        </IconButton>
      </form>
      <div className="r13-keys">
        <IconButton
          variant="secondary"
          label={t('Стереть символ (⌫)')}
          onPointerDown={preventFocusLoss}
          onClick={() => pressKey('Backspace')}
        >
          ⌫
        </IconButton>
        <IconButton
          variant="secondary"
          label={t('Ввод (↵)')}
          onPointerDown={preventFocusLoss}
          onClick={() => {
            // Enter often submits the form, which must contain the text by then.
            sendText();
            pressKey('Enter');
          }}
        >
          ↵
        </IconButton>
        <DoneHandBackButton
          pending={steering.running === 'release'}
          disabled={steering.running !== null}
          onClick={steering.release}
        />
      </div>
    </>
  );
}
