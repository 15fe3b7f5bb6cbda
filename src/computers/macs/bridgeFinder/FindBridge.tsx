/*
 * Shows the button that starts a bridge search and the card with its result. The card first splits
 * by platform: devices other than a Mac get advice on where to go, and a Mac gets either the found
 * bridge or ways to open and install one. The whole FindBridgeResult is passed down, and each part
 * takes the fields it needs. The views keep no state, so the caller must supply the result and
 * remove the card when onClose is called.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { cloudOrigins } from '../../../engine/client/addresses';
import { isLoopbackHost } from '../../../engine/hosts';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { Spinner } from '../../../shell/kit/Spinner';
import { latestAccountMac, macStatusText } from '../macDevicesApi';
import { BridgeLink } from './BridgeLink';
import { type BridgeUpdate, bridgeUpdateNeeded, stripVersionPrefix } from './bridgeVersion';
import type { BridgeLocalStatus, LocalBridgeState } from './detectBridge';
import { type BridgeInstallers, findInstallers } from './installers';
import type { FindBridgeResult } from './useFindBridge';
import './finder.css';

/**
 * Being disabled while busy keeps a second click from starting another search, and aria-busy tells
 * assistive technology why.
 */
export function FindBridgeButton({ busy, onClick }: { busy: boolean; onClick: () => void }) {
  const { t } = useI18n();
  return (
    <Button size="sm" disabled={busy} aria-busy={busy} data-find-bridge-r17f="" onClick={onClick}>
      {busy && <Spinner />}
      {busy ? t('Ищем Tolva Bridge…') : t('Найти Tolva Bridge')}
    </Button>
  );
}

/**
 * The address that the user has to open on the Mac. Null on localhost, which other computers
 * cannot reach.
 */
function getHostForMac(): string | null {
  // A configured cloud address goes first, so even a page opened on localhost can name a host that
  // another computer can reach. Only the first address is used.
  const [cloud] = cloudOrigins();
  if (cloud) return new URL(cloud).host;
  // The host includes a port that is not the default, for example "studio:8080", so the text can
  // be typed as it stands.
  return isLoopbackHost() ? null : window.location.host;
}

/**
 * Covers phones and computers that are not Macs. Only the title differs between them; the list of
 * Macs below is the same for both.
 */
function OtherDeviceResult({ platform, computers }: FindBridgeResult) {
  const { t } = useI18n();
  // If this is null, the title leaves out the address and the hint about opening it is dropped,
  // since there is no usable address to give.
  const value0 = getHostForMac();
  const onMac = value0
    ? t('Tolva Bridge работает только на Mac. Откройте {value0} на вашем Mac.', { value0 })
    : t('Tolva Bridge работает только на Mac.');
  return (
    <>
      <strong>
        {platform === 'mobile' ? t('Вы на телефоне — Tolva Bridge работает на вашем Mac.') : onMac}
      </strong>
      {computers.length > 0 ? (
        <>
          <p>{t('Ваши Mac в этом аккаунте')}</p>
          <ul>
            {computers.slice(0, 4).map((mac) => (
              <li key={mac.deviceId}>
                <span>{mac.label}</span> <span>{macStatusText(mac)}</span>
              </li>
            ))}
          </ul>
        </>
      ) : (
        value0 && (
          <p>
            {t('Откройте {value0} на вашем Mac и нажмите там «Найти Tolva Bridge».', { value0 })}
          </p>
        )
      )}
    </>
  );
}

/**
 * Each entry holds the address and the name of the action for the data attribute. Two states share
 * the connect address but keep different names, "connect" and "reconnect". "ready" is left out
 * because it offers no action.
 */
const stateLinks = {
  'not-connected': ['tolva-bridge://connect', 'connect'],
  'other-account': ['tolva-bridge://connect', 'reconnect'],
  'needs-permissions': ['tolva-bridge://permissions', 'permissions'],
  paused: ['tolva-bridge://open', 'open'],
} as const;

/**
 * Expects a state already worked out from local. From local itself it uses only the number of
 * granted permissions.
 */
function BridgeStatusLine({ local, state }: { local: BridgeLocalStatus; state: LocalBridgeState }) {
  const { t } = useI18n();
  // A state added to LocalBridgeState needs a text here and, unless it has no action, an entry in
  // stateLinks. The null action of "ready" is never rendered, because the link is skipped for that
  // state.
  const [text, action] = {
    ready: [`${t('Готов и подключён')} · 2/2`, null],
    'other-account': [t('Привязан к другому аккаунту Tolva'), t('Подключить к этому аккаунту')],
    'needs-permissions': [
      t('Нужны права macOS ({value0}/2)', { value0: local.permissionsReady }),
      t('Открыть права'),
    ],
    paused: [t('Bridge на паузе на этом Mac'), t('Открыть Tolva Bridge')],
    'not-connected': [t('Установлен на этом Mac, ещё не подключён'), t('Подключить этот Mac')],
  }[state];
  return (
    <div className="find-bridge-r17f__row" data-find-bridge-status-r17f={state}>
      <span>{text}</span>
      {state !== 'ready' && (
        <BridgeLink
          href={stateLinks[state][0]}
          variant="primary"
          data-find-bridge-act-r17f={stateLinks[state][1]}
        >
          {action}
        </BridgeLink>
      )}
    </div>
  );
}

interface BridgeUpdateNoticeProps {
  update: BridgeUpdate | null;
  installers: BridgeInstallers | null;
}

/**
 * Stays hidden unless there is both an update and an address to get it from, so callers can pass
 * both values without checking them.
 */
function BridgeUpdateNotice({ update, installers }: BridgeUpdateNoticeProps) {
  const { t } = useI18n();
  // The package named by the published version wins over the general installer.
  const installer = update?.pkgUrl ?? installers?.pkg;
  if (!update || !installer) return null;
  const { kind, mac, latest } = update;
  const versions = { value0: mac, value1: latest };
  return (
    <div className={`find-bridge-r17f__update is-${kind}`} data-find-bridge-update-r17f={kind}>
      <span>
        {kind === 'required'
          ? t('Нужно обновление: на Mac v{value0}, последняя v{value1}', versions)
          : t('Доступно обновление: на Mac v{value0}, последняя v{value1}', versions)}
      </span>
      <BridgeLink href={installer} variant="primary" data-find-bridge-act-r17f="update">
        {t('Обновить Tolva Bridge (v{value0})', { value0: latest })}
      </BridgeLink>
    </div>
  );
}

/**
 * Puts the update notice above the status line, so a user with an outdated bridge sees the update
 * before the step to connect or grant permissions.
 */
function FoundBridgeResult({ local, state, latest }: FindBridgeResult) {
  const { t } = useI18n();
  // Narrows both nullable fields. The card chooses this view by state alone, so local still has to
  // be checked here.
  if (!local || !state) return null;
  // Removing the prefix before adding one gives "v1.0" for both "1.0" and "v1.0". A missing
  // version becomes empty, and the replacement in the title then removes the doubled space.
  const names = {
    value0: local.version ? `v${stripVersionPrefix(local.version)}` : '',
    value1: local.deviceName ?? 'Mac',
  };
  return (
    <>
      <strong>
        {t('Tolva Bridge {value0} найден на этом Mac ({value1})', names).replace(/\s{2,}/g, ' ')}
      </strong>
      <BridgeUpdateNotice
        update={bridgeUpdateNeeded(local.version, latest)}
        installers={findInstallers(latest)}
      />
      <BridgeStatusLine local={local} state={state} />
    </>
  );
}

/**
 * A bridge that is not running looks the same as one that is not installed, because neither
 * answers. The view therefore always offers to open the app, and adds a download if an installer
 * is known.
 */
function MissingBridgeResult({ computers, latest }: FindBridgeResult) {
  const { t } = useI18n();
  // One Mac of the account stands for the rest. It supplies both the hint about where the bridge
  // may be and the version for the update check. Without one, appVersion is undefined and no
  // update is shown.
  const other = latestAccountMac(computers);
  const installers = findInstallers(latest);
  return (
    <>
      <strong data-find-bridge-status-r17f="not-detected">
        {t('Tolva Bridge не найден на этом Mac.')}
      </strong>
      {other && (
        <p data-find-bridge-other-r17f={other.deviceId}>
          {t('В аккаунте есть другой Mac ({value0}, {value1}) — возможно, Bridge стоит там?', {
            value0: other.label,
            value1: macStatusText(other),
          })}
        </p>
      )}
      {!other && installers && (
        <p>{t('Если Bridge уже установлен, откройте его — или скачайте установщик.')}</p>
      )}
      <BridgeUpdateNotice
        update={bridgeUpdateNeeded(other?.appVersion, latest)}
        installers={installers}
      />
      <div className="find-bridge-r17f__row">
        <BridgeLink
          href="tolva-bridge://connect"
          variant="primary"
          data-find-bridge-act-r17f="open-installed"
        >
          {t('Открыть установленный Tolva Bridge')}
        </BridgeLink>
        {installers && (
          <BridgeLink href={installers.pkg} data-find-bridge-act-r17f="download">
            {t('Скачать Tolva Bridge (.pkg)')}
          </BridgeLink>
        )}
      </div>
    </>
  );
}

interface FindBridgeResultCardProps {
  result: FindBridgeResult;
  onClose: () => void;
}

/** Shows whether a bridge app was found, and what to do next. */
export function FindBridgeResultCard({ result, onClose }: FindBridgeResultCardProps) {
  const { t } = useI18n();
  // A null state on a Mac means no bridge was found. It also sets the neutral "info" tone, while
  // any state other than "ready" gives "warn".
  const { platform, state } = result;
  const isMac = platform === 'mac';
  const tone = state ? (state === 'ready' ? 'ok' : 'warn') : 'info';
  // The advice for other devices is the default, and the next line replaces it on a Mac. As only
  // an element is created here, the unused one is never rendered.
  let body: ReactNode = <OtherDeviceResult {...result} />;
  if (isMac) body = state ? <FoundBridgeResult {...result} /> : <MissingBridgeResult {...result} />;
  return (
    <div
      className={`find-bridge-r17f is-${tone}`}
      role="status"
      aria-live="polite"
      data-find-bridge-result-r17f={isMac ? (state ?? 'not-detected') : platform}
    >
      <div className="find-bridge-r17f__body">{body}</div>
      <IconButton label={t('Закрыть подсказку')} onClick={onClose}>
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
}
