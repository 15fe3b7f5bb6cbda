import { type FormEvent, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { currentLanguage } from '../../../i18n/translate';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { keepFocus } from '../../../shell/kit/keepFocus';
import { DoneHandBackButton } from '../DoneHandBackButton';
import type { BrowserDriver } from '../driver';
import { keyPressInputs, textInputs } from '../pageInput';
import type { Steering } from '../useSteering';
import { type KeyboardHint, nextKeyboardHint, secretInputProps } from './secretInput';

const FLASH = 1400;

interface TypingRowProps {
  driver: BrowserDriver | null;
  steering: Steering;
}

/** The keyboard for a page that is only a picture. What is written here is kept nowhere. */
export function TypingRow({ driver, steering }: TypingRowProps) {
  const { t } = useI18n();
  const field = useRef<HTMLInputElement>(null);
  const [hint, setHint] = useState<KeyboardHint>(currentLanguage);
  const [isSecret, setIsSecret] = useState(false);
  const [sent, setSent] = useState(0);

  useEffect(() => {
    if (sent === 0) return;
    const timer = setTimeout(() => setSent(0), FLASH);
    return () => clearTimeout(timer);
  }, [sent]);

  /** The text stands in the field alone, never in the memory of the page's state. */
  function takeText(): string {
    const text = field.current?.value ?? '';
    if (field.current) field.current.value = '';
    return text;
  }

  function submit(event: FormEvent): void {
    event.preventDefault();
    const text = takeText();
    for (const input of textInputs(text)) driver?.input(input);
    setSent([...text].length);
  }

  function press(key: string): void {
    for (const input of keyPressInputs(key)) driver?.input(input);
  }

  const secretName = t('Секретный ввод: пароль или код (не сохраняется)');
  const isForSecret = isSecret || hint === '2fa';
  const place = isForSecret ? t('Пароль или код 2FA…') : t('Текст для страницы…');
  return (
    <>
      {sent > 0 && (
        <p className="r13-flash" role="status">
          {t('Отправлено символов: {value0}', { value0: sent })}
        </p>
      )}
      <form className="r13-typing" onSubmit={submit}>
        <Button
          className="r13-hint"
          aria-label={t('Подсказка клавиатуры: {value0}', { value0: hint.toUpperCase() })}
          onPointerDown={keepFocus}
          onClick={() => setHint(nextKeyboardHint(hint))}
        >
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
          onPointerDown={keepFocus}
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
          onPointerDown={keepFocus}
        >
          ➤
        </IconButton>
      </form>
      <div className="r13-keys">
        <IconButton
          variant="secondary"
          label={t('Стереть символ (⌫)')}
          onPointerDown={keepFocus}
          onClick={() => press('Backspace')}
        >
          ⌫
        </IconButton>
        <IconButton
          variant="secondary"
          label={t('Ввод (↵)')}
          onPointerDown={keepFocus}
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
