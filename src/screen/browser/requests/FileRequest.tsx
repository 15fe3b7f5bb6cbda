/*
 * Answers a page's file chooser through a hidden file input that the visible button opens. The
 * chosen files go through `send` to the driver, and `onAnswer` runs only after the upload reports
 * success. `useAction` supplies the running state that disables the button and the error shown
 * below it.
 */
import { useId, useRef } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import type { BrowserDriver } from '../browserDriver';
import type { BrowserFileChooser } from '../browserState';

interface FileRequestProps {
  chooser: BrowserFileChooser;
  driver: BrowserDriver | null;
  onAnswer: () => void;
}

export function FileRequest({ chooser, driver, onAnswer }: FileRequestProps) {
  const { t } = useI18n();
  const titleId = useId();
  const picker = useRef<HTMLInputElement>(null);
  const { running, run, error } = useAction(() => t('Не отправилось. Попробуйте ещё раз.'));

  function send(list: FileList | null): void {
    // Copied before the input is cleared below, because clearing it also empties its own list of
    // selected files.
    const files = [...(list ?? [])];
    // Allows the user to select the same file again after a failed upload.
    if (picker.current) picker.current.value = '';
    // An empty choice uploads nothing and leaves the request unanswered.
    if (files.length === 0) return;
    void run('send', async () => {
      // A null driver gives undefined here, which counts as a failure just like a false result.
      if (!(await driver?.upload(files))) throw new Error('The page got no file.');
      onAnswer();
    });
  }

  return (
    <section className="page-request" aria-labelledby={titleId}>
      <strong id={titleId}>{t('Сайт просит файл')}</strong>
      <input
        ref={picker}
        type="file"
        hidden
        multiple={chooser.multiple}
        accept={chooser.accept || undefined}
        aria-label={t('Выбрать файл')}
        onChange={(event) => send(event.target.files)}
      />
      <div className="page-request__actions">
        <Button disabled={running !== null} onClick={() => picker.current?.click()}>
          {running && <Spinner />}
          {t('Выбрать файл')}
        </Button>
      </div>
      {error && <p role="alert">{error}</p>}
    </section>
  );
}
