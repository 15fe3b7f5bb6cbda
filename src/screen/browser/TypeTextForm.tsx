/*
 * Collects text in a field and sends it to the page in one go. Submitting the form and the
 * `sendText` callback given to `usePressedField` share one path: `sendAndClear` passes the text to
 * the driver and empties the field.
 */
import { type FormEvent, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { BrowserDriver } from './browserDriver';
import { textInputs } from './pageInput';
import type { BrowserStream } from './useBrowserStream';
import { usePressedField } from './usePressedField';
import './TypeTextForm.css';

/**
 * `textInputs` turns the text into a series of inputs, which are handed over in order. With no
 * driver, nothing is sent.
 */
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
  // Created anew on each render, so it holds the current text. It does not wait for a result, and
  // clears the field even without a driver.
  const sendAndClear = () => {
    sendText(stream.driver, text);
    setText('');
  };
  // The hook receives the field itself as well as the way to send what is in it.
  usePressedField(stream, { input: field, sendText: sendAndClear });
  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form and reloading the app.
    event.preventDefault();
    sendAndClear();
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
