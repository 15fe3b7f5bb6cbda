/*
 * Shows whether the bots' browser is ready and offers the one action that fits its state. The
 * store passed in loads and saves the settings, and this component keeps no state of its own.
 * Until settings arrive it shows a placeholder, then a row with a badge, and a failed load or save
 * adds an alert below.
 */
import { Check } from 'lucide-react';
import { browserStateBadge } from '../../computers/browserSettings/browserSettingsTexts';
import type { BrowserSettingsStore } from '../../computers/browserSettings/useBrowserSettings';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Skeleton } from '../../shell/kit/Skeleton';

const browserNames = 'Google Chrome · Chromium';

/**
 * Sets up the browser for the bots on the engine's own computer. Used when there is no desktop
 * app.
 */
export function BrowserStep({ browser }: { browser: BrowserSettingsStore }) {
  const { t } = useI18n();
  // Settings and hasFailed are independent: if both are set, the row stays visible above the
  // alert. The alert offers a retry only for hasFailed, since a failed save is repeated with the
  // button in the row.
  const { settings, hasFailed, saveState, load, save } = browser;
  const isReady = settings?.state === 'ready';
  // Compared with false, so settings that have not loaded yet do not count as switched off.
  const isOff = settings?.builtInEnabled === false;
  // Sends only the browser feature, then leaves the result to saveState: 'saving' disables the
  // button in the row and 'error' shows the alert.
  const turnOn = () => save('browser', { features: { browser: true } });
  // The button is hidden once the state is 'ready'. Otherwise builtInEnabled chooses its action:
  // false turns the browser on, while with true and the state 'no-chrome' it loads the settings
  // again after the user has installed Chrome.
  return (
    <>
      <h3 id="setup-468-browser">{t('Браузер для ботов')}</h3>
      <p>
        {t(
          'На компьютере, где работает Tolva, у каждого бота свой браузер. Ваши вкладки и пароли он не видит.',
        )}
      </p>
      {!settings && !hasFailed && <Skeleton label={t('Проверяем браузер')} lines={2} />}
      {settings && (
        <ul className="computer-setup-468__rows">
          <li className={isReady ? 'is-allowed' : undefined} data-setup-browser={settings.state}>
            <div>
              <strong>{browserNames}</strong>
              {settings.state === 'no-chrome' && (
                <p>
                  {t('Установите Google Chrome на этот компьютер и нажмите «Проверить снова».')}
                </p>
              )}
            </div>
            <span role="status">
              {isReady && <Check aria-hidden="true" />}
              {browserStateBadge(settings.state).text}
            </span>
            {!isReady && (
              <Button
                size="sm"
                disabled={saveState?.phase === 'saving'}
                onClick={isOff ? turnOn : load}
              >
                {isOff ? t('Включить') : t('Проверить снова')}
              </Button>
            )}
          </li>
        </ul>
      )}
      {(hasFailed || saveState?.phase === 'error') && (
        <p role="alert">
          {t('Не получилось. Попробуйте ещё раз.')}{' '}
          {hasFailed && (
            <Button size="sm" onClick={load}>
              {t('Повторить')}
            </Button>
          )}
        </p>
      )}
    </>
  );
}
