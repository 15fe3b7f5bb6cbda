/*
 * Creates a pairing code, shows it with its link, and can revoke it again. Before a code exists,
 * the card shows the choices and the address to expect; `create` then stores the issued code,
 * which swaps the choices for the active code until `revoke` clears it. Links have two sources: on
 * the engine's own computer they follow the chosen mode and the remote access state, elsewhere the
 * code itself or the address of the page. While a code is active, the device list is polled so
 * that a newly paired phone is noticed.
 */
import { useEffect, useState } from 'react';
import { engineLocation, onCloudHost } from '../../engine/client/addresses';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import type { PairingCode } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ActivePairingCode, type IssuedPairingCode } from './ActivePairingCode';
import type { CompanionState } from './companion';
import { PairingChoices } from './PairingChoices';
import { getPairingCodeLink, isReachableByOthers, UNREACHABLE_TEXT } from './pairingCodeLink';
import { findPairingLink, type PairingMode } from './pairingModes';
import './devices.css';

interface PairingAddressProps {
  /** The pairing link, or null if other devices cannot connect to this Tolva. */
  link: string | null;
  /** Opens the settings for remote access. Only set on the engine's own computer. */
  onOpenSettings?: (() => void) | undefined;
}

/** The address that the phone opens, or a hint that remote access is off. */
function PairingAddress({ link, onOpenSettings }: PairingAddressProps) {
  const { t } = useI18n();
  if (link) return <p>{t('Адрес для телефона: {value0}', { value0: new URL(link).origin })}</p>;
  return (
    <div className="devices__no-way" role="status">
      <p>
        {onOpenSettings
          ? t('Другие устройства пока не находят этот компьютер.')
          : t(UNREACHABLE_TEXT)}
      </p>
      {onOpenSettings && (
        <Button variant="primary" size="sm" onClick={onOpenSettings}>
          {t('Включить доступ')}
        </Button>
      )}
    </div>
  );
}

/** The remote access state, which is only known on the engine's own computer. */
export interface PairingAccess {
  /** Null while it is loading. */
  state: CompanionState | null;
  /** Opens the settings for remote access. */
  onOpenSettings: () => void;
}

/** Creates a one-time code with a QR code for a new device. */
export function PairingCodeCard({ remoteAccess }: { remoteAccess?: PairingAccess | undefined }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction();
  const [issued, setIssued] = useState<IssuedPairingCode | null>(null);
  const [isAdmin, setAdmin] = useState(false);
  // Only a preference: `findPairingLink` receives it together with the state and decides which
  // address is used.
  const [mode, setMode] = useState<PairingMode>('tailscale');
  const isCloud = onCloudHost();

  // While the state is still loading it counts as empty, so the lookup works without a special
  // case.
  const getLink = (code: PairingCode) =>
    remoteAccess
      ? findPairingLink(mode, remoteAccess.state ?? {}, code.code)
      : getPairingCodeLink(code);
  const { origin } = engineLocation();
  // Null for an address that only this computer can open, so it is not offered to a phone.
  const pageOrigin = isReachableByOthers(origin) ? origin : null;
  // The address to show before a code exists. The word 'code' merely fills the place of the real
  // one, since only the origin of this link is displayed.
  const expectedLink = remoteAccess
    ? findPairingLink(mode, remoteAccess.state ?? {}, 'code')
    : pageOrigin;

  // The scopes are fixed when the code is requested. `isAdmin` is stored with the issued code
  // because it describes that code, not the current state of the checkbox.
  const create = () =>
    run('create', async () => {
      const code = await createPairing(engine.api, {
        label: t('Tolva · Новое устройство'),
        ttlMs: PAIRING_CODE_TTL_MS,
        scopes: isAdmin ? ['admin', 'client'] : ['client'],
      });
      // Keeps the ids of the devices listed at this moment, so that a device appearing later can
      // be told apart from them.
      setIssued({ code, isAdmin, knownIds: engine.get().devices.map(({ id }) => id) });
    });
  const revoke = () =>
    run('revoke', async () => {
      if (!issued) return;
      // Has to succeed before the card forgets the code. If it throws, the two lines after it are
      // skipped and the code stays on screen, where it can be revoked again.
      await cancelPairing(engine.api, issued.code.id);
      setIssued(null);
      engine.setNotice(t('Код отозван'));
    });

  // The effect depends on the id alone, so polling starts with a code, restarts for another one
  // and stops when it is cleared.
  const codeId = issued?.code.id;
  useEffect(() => {
    if (!codeId) return;
    // Runs every 5 seconds but skips the request while the page is in a hidden tab.
    const refresh = () => document.hidden || void engine.loadSection('devices');
    const timer = setInterval(refresh, 5000);
    return () => clearInterval(timer);
  }, [codeId, engine]);

  const link = issued ? getLink(issued.code) : expectedLink;
  // Hidden only while the state is loading, when it is null. Without `remoteAccess` the value is
  // undefined, so the address or the hint still appears.
  const address = !isCloud && remoteAccess?.state !== null && (
    <PairingAddress link={link} onOpenSettings={remoteAccess?.onOpenSettings} />
  );
  // A code is of no use to a phone before it can reach this computer.
  const mustTurnOnAccess = !isCloud && Boolean(remoteAccess?.state) && link === null;
  return (
    <section
      className="surface-card settings-card devices__pairing"
      data-pairing566=""
      data-pair-cloud589={String(isCloud)}
    >
      <header className="settings-card__head">
        <span className="eyebrow">{t('Новое устройство')}</span>
        <h3>{t('Код подключения и QR')}</h3>
      </header>
      {isCloud && (
        <p>
          {t('Наведите камеру телефона на QR — Tolva Cloud откроется сразу с вашим аккаунтом.')}
        </p>
      )}
      {!isCloud && !mustTurnOnAccess && (
        <ol>
          <li>{t('Нажмите «Создать код подключения».')}</li>
          <li>{t('Наведите камеру телефона на QR — Tolva откроется уже подключённым.')}</li>
        </ol>
      )}
      {issued ? (
        <>
          <ActivePairingCode
            key={issued.code.id}
            issued={issued}
            link={link}
            isBusy={running !== null}
            onRevoke={revoke}
            onProblem={setError}
          />
          {address}
        </>
      ) : (
        <>
          <PairingChoices
            mode={isCloud ? null : mode}
            onMode={setMode}
            isAdmin={isAdmin}
            onAdmin={setAdmin}
          />
          {address}
          <div>
            <Button
              variant={mustTurnOnAccess ? 'secondary' : 'primary'}
              disabled={running !== null}
              onClick={create}
            >
              {running === 'create' && <Spinner />}
              {isCloud ? t('Создать QR для входа с телефона') : t('Создать код подключения')}
            </Button>
          </div>
        </>
      )}
      {error && <FormError>{error}</FormError>}
    </section>
  );
}
