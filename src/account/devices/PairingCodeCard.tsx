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
import type { CompanionState } from './companion';
import { type Offer, OpenOffer } from './OpenOffer';
import { isForOthers, offeredLink } from './offeredLink';
import { PairingChoices } from './PairingChoices';
import { PairingWay } from './PairingWay';
import { findLink, type PairingMode } from './pairingModes';
import './devices.css';

/** What a page at the engine's own computer knows about the ways to it. */
export interface PairingReach {
  /** Null until it is known. */
  state: CompanionState | null;
  /** Shows where they are switched on. */
  onOpenWays: () => void;
}

/** Gives a one-time code to a new device, with its QR picture. */
export function PairingCodeCard({ reach }: { reach?: PairingReach | undefined }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction();
  const [offer, setOffer] = useState<Offer | null>(null);
  const [isAdmin, setAdmin] = useState(false);
  const [mode, setMode] = useState<PairingMode>('tailscale');
  const isCloud = onCloudHost();

  const linkOf = (code: PairingCode) =>
    reach ? findLink(mode, reach.state ?? {}, code.code) : offeredLink(code);
  const { origin } = engineLocation();
  const elsewhere = isForOthers(origin) ? origin : null;
  const here = reach ? findLink(mode, reach.state ?? {}, 'code') : elsewhere;
  const way = (link: string | null) =>
    !isCloud && reach?.state !== null && <PairingWay link={link} onOpenWays={reach?.onOpenWays} />;

  const create = () =>
    run('create', async () => {
      const code = await createPairing(engine.api, {
        label: t('Tolva · Новое устройство'),
        ttlMs: PAIRING_CODE_TTL_MS,
        scopes: isAdmin ? ['admin', 'client'] : ['client'],
      });
      setOffer({ code, isAdmin, knownIds: engine.get().devices.map(({ id }) => id) });
    });
  const revoke = () =>
    run('revoke', async () => {
      if (!offer) return;
      await cancelPairing(engine.api, offer.code.id);
      setOffer(null);
      engine.setNotice(t('Код отозван'));
    });

  const codeId = offer?.code.id;
  useEffect(() => {
    if (!codeId) return;
    const look = () => document.hidden || void engine.loadSection('devices');
    const timer = setInterval(look, 5000);
    return () => clearInterval(timer);
  }, [codeId, engine]);

  const link = offer && linkOf(offer.code);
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
      {isCloud ? (
        <p>
          {t('Наведите камеру телефона на QR — Tolva Cloud откроется сразу с вашим аккаунтом.')}
        </p>
      ) : (
        <ol>
          <li>{t('Нажмите «Создать код подключения».')}</li>
          <li>{t('Наведите камеру телефона на QR — Tolva откроется уже подключённым.')}</li>
        </ol>
      )}
      {offer ? (
        <>
          <OpenOffer
            key={offer.code.id}
            offer={offer}
            link={link}
            isBusy={running !== null}
            onRevoke={revoke}
            onProblem={setError}
          />
          {way(link)}
        </>
      ) : (
        <>
          <PairingChoices
            mode={isCloud ? null : mode}
            onMode={setMode}
            isAdmin={isAdmin}
            onAdmin={setAdmin}
          />
          {way(here)}
          <div>
            <Button variant="primary" disabled={running !== null} onClick={create}>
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
