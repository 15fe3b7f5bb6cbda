import { Keyboard } from 'lucide-react';
import { type FormEvent, useEffect, useRef, useState } from 'react';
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
import { type KeyboardHint, nextKeyboardHint, secretInputProps } from './secretInput';

const FLASH = 1400;

interface TypingRowProps {
  stream: BrowserStream;
  steering: Steering;
}

/** The keyboard for a page that is only a picture. What is written here is kept nowhere. */
export function TypingRow({ stream, steering }: TypingRowProps) {
  const { t } = useI18n();
  const { driver } = stream;
  const field = useRef<HTMLInputElement>(null);
  const [hint, setHint] = useState<KeyboardHint>(currentLanguage);
  const [isSecret, setIsSecret] = useState(false);
  const [flash, setFlash] = useState('');

  useEffect(() => {
    if (flash === '') return;
    const timer = setTimeout(() => setFlash(''), FLASH);
    return () => clearTimeout(timer);
  }, [flash]);

  usePressedField(stream, (pressed) => {
    // What was written unseen stays unseen.
    if (isSecret && !pressed.isSecret) takeText();
    setIsSecret(pressed.isSecret);
    field.current?.focus();
  });

  /** The text stands in the field alone, never in the memory of the page's state. */
  function takeText(): string {
    const text = field.current?.value ?? '';
    if (field.current) field.current.value = '';
    return text;
  }

  function submit(event: FormEvent): void {
    event.preventDefault();
    const text = takeText();
    if (text === '') return;
    for (const input of textInputs(text)) driver?.input(input);
    setFlash(t('Отправлено символов: {value0}', { value0: [...text].length }));
  }

  const nameOfHint = (shown: KeyboardHint) =>
    t('Подсказка клавиатуры: {value0}', { value0: shown.toUpperCase() });

  function changeHint(): void {
    const next = nextKeyboardHint(hint);
    setHint(next);
    setFlash(nameOfHint(next));
  }

  function press(key: string): void {
    for (const input of keyPressInputs(key)) driver?.input(input);
  }

  const secretName = t('Секретный ввод: пароль или код (не сохраняется)');
  const isForSecret = isSecret || hint === '2fa';
  const place = isForSecret ? t('Пароль или код 2FA…') : t('Текст для страницы…');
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
          aria-label={nameOfHint(hint)}
          title={nameOfHint(hint)}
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
          placeholder={place}
          aria-label={isSecret ? secretName : t('Текст для страницы…')}
        />
        <IconButton
          variant="secondary"
          label={secretName}
          aria-pressed={isSecret}
          onPointerDown={preventFocusLoss}
          onClick={() => {
            takeText();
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
          onClick={() => press('Backspace')}
        >
          ⌫
        </IconButton>
        <IconButton
          variant="secondary"
          label={t('Ввод (↵)')}
          onPointerDown={preventFocusLoss}
          onClick={() => press('Enter')}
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
