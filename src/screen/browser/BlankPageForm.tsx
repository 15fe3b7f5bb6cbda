/*
 * Shows what a user sees in place of an empty page, and lets them open a website themselves once
 * `hasViewer` holds for the stream state. Typed text goes through `normalizeBrowserUrl` and then
 * to `steering.open`; the outcome comes back as a cleared field or an error text. The text, the
 * sending flag and the error live here, so they are lost when the component unmounts.
 */
import { Globe } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { hasViewer } from './browserState';
import { normalizeBrowserUrl, sampleDomain } from './browserUrls';
import type { BrowserStream } from './useBrowserStream';
import type { Steering } from './useSteering';
import './BlankPageForm.css';

interface BlankPageFormProps {
  stream: BrowserStream;
  steering: Steering;
}

/** Replaces a blank page with a form that opens a website. */
export function BlankPageForm({ stream, steering }: BlankPageFormProps) {
  const { t } = useI18n();
  // The engine registers this window as a viewer once the bot's browser runs. Before that, no
  // website can be opened.
  const canGo = useStore(stream.state, hasViewer);
  // Links the field to its error text through `aria-describedby`, with an id that stays unique if
  // the form is rendered twice.
  const errorId = useId();
  const [text, setText] = useState('');
  const [isSending, setIsSending] = useState(false);
  // An empty string means no error: it hides the message and removes the invalid mark from the
  // field.
  const [error, setError] = useState('');

  async function submit(event: FormEvent): Promise<void> {
    // Without this the browser would submit the form itself and reload the whole app.
    event.preventDefault();
    const url = normalizeBrowserUrl(text);
    // Unusable text stops here, before the sending flag is set, so the button stays usable.
    if (!url) {
      setError(`${t('Введите адрес http:// или https://, например')} ${sampleDomain}`);
      return;
    }
    // Disables the submit button, which also blocks a second submission by Enter while the site is
    // opening.
    setIsSending(true);
    const hasOpened = await steering.open(url);
    setIsSending(false);
    // The text is kept after a failure, so that the user can correct it or try again.
    if (hasOpened) setText('');
    else setError(t('Не удалось открыть сайт. Попробуйте ещё раз.'));
  }

  return (
    <div className="blank-page">
      <div className="blank-page__words" role="status">
        <Globe aria-hidden="true" />
        <strong>{t('Страница пустая')}</strong>
        <p>
          {canGo
            ? t('Здесь был бы пустой белый лист: бот ещё не открыл сайт. Откройте его сами:')
            : t('Браузер ещё не запущен. Попросите бота открыть сайт — экран появится здесь.')}
        </p>
      </div>
      {canGo && (
        <form onSubmit={submit}>
          <input
            className="text-input"
            type="text"
            inputMode="url"
            enterKeyHint="go"
            autoCapitalize="off"
            autoCorrect="off"
            spellCheck={false}
            placeholder={sampleDomain}
            aria-label={t('Перейти на сайт')}
            aria-invalid={error ? true : undefined}
            aria-describedby={error ? errorId : undefined}
            value={text}
            onChange={(event) => {
              setText(event.target.value);
              // The old error describes text that has just changed.
              setError('');
            }}
          />
          <Button type="submit" variant="primary" disabled={isSending || !text.trim()}>
            {isSending && <Spinner />}
            {t('Перейти')}
          </Button>
          {error && (
            <p id={errorId} className="field__error" role="alert">
              {error}
            </p>
          )}
        </form>
      )}
    </div>
  );
}
