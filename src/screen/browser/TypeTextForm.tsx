import { type FormEvent, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { Button } from '../../shell/kit/Button';
import type { BrowserDriver } from './browserDriver';
import { textInputs } from './pageInput';
import type { BrowserStream } from './useBrowserStream';
import { usePressedField } from './usePressedField';
import './TypeTextForm.css';

export function sendText(driver: BrowserDriver | null, text: string): void {
  for (const input of textInputs(text)) driver?.input(input);
}

interface TypeTextFormProps {
  stream: BrowserStream;
  /** Attributes that identify the field for tests and scripts. */
  dataAttributes?: Record<`data-${string}`, string>;
}

/**
 * Types a whole text into the page. Phones need this form, because their keyboard does not open
 * for a picture.
 */
export function TypeTextForm({ stream, dataAttributes }: TypeTextFormProps) {
  const { t } = useI18n();
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  usePressedField(stream, () => {
    // Focuses the field on touch screens only. With a physical keyboard the user types directly
    // into the page.
    if (mediaMatches('(pointer: coarse)')) field.current?.focus();
  });
  const submit = (event: FormEvent) => {
    event.preventDefault();
    sendText(stream.driver, text);
    setText('');
  };
  return (
    <form className="type-form" onSubmit={submit}>
      <input
        {...dataAttributes}
        ref={field}
        className="text-input"
        value={text}
        placeholder={t('Написать в браузер…')}
        aria-label={t('Написать в браузер…')}
        autoCapitalize="off"
        autoCorrect="off"
        autoComplete="off"
        onChange={(event) => setText(event.target.value)}
      />
      <Button type="submit" disabled={text === ''}>
        {t('Напечатать')}
      </Button>
    </form>
  );
}
