/*
 * Provides the settings cards that start the computer setup, explain how to pair a server and move
 * a web session to the desktop app. The first two only emit the page event that opens the guided
 * setup. The handoff card talks to the engine itself: it creates a pairing, turns it into a link
 * with `getAppLink` and navigates there. `findAppDevice` decides whether that card speaks of
 * connecting the app or of opening it.
 */
import { createPairing } from '../../engine/endpoints/devices';
import { emitPageEvent } from '../../engine/pageEvents';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import type { Device, PairingCode } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { hasInstallers, installerLink } from '../../shell/device/installer';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** Opens the guided setup that lets bots work on this computer. */
export function ComputerSetupEntry() {
  const { t } = useI18n();
  // Phones do not support the guided setup.
  if (!useDeviceProfile().capabilities.showComputerSetup) return null;
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Настройка компьютера')}</span>
        <h3>{t('Настроить этот компьютер')}</h3>
      </header>
      <p>{t('Простая настройка в три шага — без терминала и ИИ.')}</p>
      <div>
        <Button variant="primary" onClick={() => emitPageEvent('tolva:open-computer-setup', {})}>
          {t('Настроить этот компьютер')}
        </Button>
      </div>
    </section>
  );
}

/** Instructions for a server that runs its own engine. */
export function ServerPairing() {
  const { t } = useI18n();
  // Hides only the button where the guided setup is not supported; the written steps stay visible.
  // The event carries `autoConnect: false`, unlike the one from `ComputerSetupEntry`, which has an
  // empty payload.
  const { capabilities } = useDeviceProfile();
  return (
    <div className="t21-part">
      <p>
        {t(
          'Свой сервер подключается как отдельный компьютер Tolva через обычное сопряжение — логины и пароли SSH в Tolva не вводятся.',
        )}
      </p>
      <ol className="vps-steps">
        <li>
          {t(
            'Подключитесь к серверу по SSH и установите Tolva Node по инструкции из окна подключения.',
          )}
        </li>
        <li>{t('Нажмите «Подключить по коду» и введите показанный код на сервере.')}</li>
        <li>
          {t('Сервер появится в «Компьютерах ботов» и станет доступен в «Где работает бот».')}
        </li>
      </ol>
      {capabilities.showComputerSetup && (
        <div>
          <Button
            variant="primary"
            onClick={() => emitPageEvent('tolva:open-computer-setup', { autoConnect: false })}
          >
            {t('Подключить по коду')}
          </Button>
        </div>
      )}
    </div>
  );
}

/** Returns the device that is signed in with the desktop app, if there is one. */
export function findAppDevice(devices: Device[], now = Date.now()): Device | undefined {
  // Takes the first match in list order. An `expiresAt` of 0 means that the session does not
  // expire. The current session and sessions with a browser are skipped, so a Mac that is signed
  // in through a web page does not count as the app. After that, either the label or the platform
  // is enough.
  return devices.find(
    ({ expiresAt, current, browser, label, platform }) =>
      (expiresAt === 0 || expiresAt > now) &&
      !current &&
      !browser &&
      (/tolva\.app/i.test(label) || platform?.toLowerCase() === 'macos'),
  );
}

/** Uses the engine's link only if it opens the desktop app. Otherwise builds one from the code. */
export function getAppLink(
  { code, tolvaConnectUrl }: Pick<PairingCode, 'code' | 'tolvaConnectUrl'>,
  origin: string,
): string {
  // The result is passed to `window.location.assign`, so a link with another scheme would take the
  // user away from this page. A null link also falls through to the one built below.
  if (tolvaConnectUrl?.startsWith('tolva://connect?')) return tolvaConnectUrl;
  // Encoding keeps special characters inside their parameter. A code of "a&b" becomes "a%26b"
  // instead of starting a new parameter.
  return `tolva://connect?origin=${encodeURIComponent(origin)}&code=${encodeURIComponent(code)}`;
}

/** Signs the user in to the desktop app with the session of this page. */
export function WebToAppHandoffCard() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The expiry is compared with the clock when the selector runs, so a session that runs out
  // changes the card only at the next evaluation.
  const device = useStore(engine, (state) => findAppDevice(state.devices));
  // Creating a pairing goes through the engine's API, so the button stays disabled until the
  // engine is connected.
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const { running, run, error } = useAction();
  const open = () =>
    run('open', async () => {
      // Creates a new pairing on each press, so no code from an earlier attempt is reused. The
      // session that comes from it asks for both the admin and the client scope.
      const pairing = await createPairing(engine.api, {
        label: 'Tolva.app · Web handoff',
        ttlMs: PAIRING_CODE_TTL_MS,
        scopes: ['admin', 'client'],
      });
      // The browser hands a link with the app's own scheme to the program registered for it, so
      // this page normally stays open. The origin tells the app which address to connect to.
      window.location.assign(getAppLink(pairing, window.location.origin));
    });
  // The installer link appears only while no app session is found and installers exist. The main
  // button is shown in both cases, as the app may be installed but not signed in.
  return (
    <section
      className="settings-card web-mac-handoff-card-475"
      aria-label={t('Tolva для Mac (.pkg)')}
    >
      <header className="settings-card__head">
        <span className="eyebrow">{t('Web → Mac')}</span>
        <h3>{device ? t('Tolva.app уже подключён на этом Mac') : t('Tolva для Mac (.pkg)')}</h3>
      </header>
      <p>{t('Без копирования кода и QR.')}</p>
      <div className="settings-card__actions">
        <Button variant="primary" disabled={running !== null || !isConnected} onClick={open}>
          {running && <Spinner />}
          {device ? t('Открыть в Tolva.app') : t('Подключить Tolva.app')}
        </Button>
        {!device && hasInstallers() && (
          <a href={installerLink('mac-arm', 'pkg')} download data-installer="mac-arm">
            {`${t('Скачать для Mac (.pkg)')} · Apple Silicon`}
          </a>
        )}
      </div>
      {error && <p role="alert">{error}</p>}
    </section>
  );
}
