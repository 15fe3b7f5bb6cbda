/*
 * Lets the user settle a conflict between two versions of a text: one button takes the server's,
 * the other saves the user's own over it. Both just call handlers of the parent and are disabled
 * while `isBusy` is set. Content passed as `children` stands between the heading and the text.
 */
import type { ComponentProps, MouseEvent } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from './Button';
import { reveal } from './reveal';
import './ServerVersion.css';

/**
 * Limits only what is displayed, in UTF-16 code units: of a text with 25,000, the first 20,000
 * appear.
 */
const MAX_SHOWN_LENGTH = 20_000;

interface ServerVersionProps extends ComponentProps<'section'> {
  text: string;
  isBusy: boolean;
  onTake: () => void;
  onOverwrite: (event: MouseEvent<HTMLButtonElement>) => void;
}

/** Shows the version of a text that was saved elsewhere, below the user's own one. */
export function ServerVersion({
  text,
  isBusy,
  onTake,
  onOverwrite,
  className = '',
  children,
  ...rest
}: ServerVersionProps) {
  const { t } = useI18n();
  const title = t('Версия на сервере');
  return (
    <section
      ref={reveal}
      className={`server-version ${className}`.trim()}
      aria-label={title}
      {...rest}
    >
      <h3>{title}</h3>
      {children}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling area must be reachable by keyboard */}
      <pre tabIndex={0}>{text.slice(0, MAX_SHOWN_LENGTH)}</pre>
      <div className="server-version__actions">
        <Button size="sm" disabled={isBusy} onClick={onTake}>
          {t('Взять версию с сервера')}
        </Button>
        <Button size="sm" disabled={isBusy} data-mem590-overwrite="" onClick={onOverwrite}>
          {t('Сохранить мою поверх')}
        </Button>
      </div>
    </section>
  );
}
