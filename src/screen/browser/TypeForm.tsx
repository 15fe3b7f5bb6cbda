import { type FormEvent, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { mediaMatches } from '../../shell/device/probe';
import { Button } from '../../shell/kit/Button';
import type { BrowserDriver } from './driver';
import { textInputs } from './pageInput';
import type { BrowserStream } from './useBrowserStream';
import { usePressedField } from './usePressedField';
import './TypeForm.css';

export function sendText(driver: BrowserDriver | null, text: string): void {
  for (const input of textInputs(text)) driver?.input(input);
}

interface TypeFormProps {
  stream: BrowserStream;
  /** Attributes by which others find the field. */
  marks?: Record<`data-${string}`, string>;
}

/** Writes a whole text into the page: also for phones, whose keyboard cannot reach a picture. */
export function TypeForm({ stream, marks }: TypeFormProps) {
  const { t } = useI18n();
  const [text, setText] = useState('');
  const field = useRef<HTMLInputElement>(null);
  usePressedField(stream, () => {
    // With a keyboard of its own, a computer writes into the page itself.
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
        {...marks}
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
