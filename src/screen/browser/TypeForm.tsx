import { type FormEvent, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { BrowserDriver } from './driver';
import { textInputs } from './pageInput';
import './TypeForm.css';

export function sendText(driver: BrowserDriver | null, text: string): void {
  for (const input of textInputs(text)) driver?.input(input);
}

interface TypeFormProps {
  driver: BrowserDriver | null;
  /** Attributes by which others find the field. */
  marks?: Record<`data-${string}`, string>;
}

/** Writes a whole text into the page: also for phones, whose keyboard cannot reach a picture. */
export function TypeForm({ driver, marks }: TypeFormProps) {
  const { t } = useI18n();
  const [text, setText] = useState('');
  const submit = (event: FormEvent) => {
    event.preventDefault();
    sendText(driver, text);
    setText('');
  };
  return (
    <form className="type-form" onSubmit={submit}>
      <input
        {...marks}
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
