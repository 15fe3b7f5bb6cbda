import { useEffect, useState } from 'react';
import { engineLocation, onCloudHost } from '../../engine/client/addresses';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import type { PairingCode, PairingOptions } from '../../engine/records/workspaceTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { CompanionState } from './companion';
import { type Offer, OpenOffer } from './OpenOffer';
import { NO_WAY_HERE, offerCode } from './offeredLink';
import { PairingChoices } from './PairingChoices';
import { PairingWay } from './PairingWay';
import {
  findWorkingMode,
  linkByMode,
  modeOfPage,
  type PairingMode,
  whyUnreachable,
} from './pairingModes';
import './devices.css';

/** What a page at the engine's own computer knows and does about the ways to it. */
export interface PairingReach {
  state: CompanionState | null;
  /** Looks again which of them can be used. */
  check: () => Promise<CompanionState>;
  open: (way: 'wifi' | 'tailscale') => Promise<CompanionState>;
}

/** Gives a one-time code to a new device, with its QR picture. */
export function PairingCodeCard({ reach }: { reach?: PairingReach | undefined }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, setError, clear } = useAction();
  const [offer, setOffer] = useState<Offer | null>(null);
  const [isAdmin, setAdmin] = useState(false);
  const [chosen, setChosen] = useState<PairingMode | null>(null);
  const isCloud = onCloudHost();
  // At home a phone needs nothing else, so this way comes first where none is open yet.
  const usual = reach ? findWorkingMode(reach.state ?? {}) : modeOfPage(engineLocation());
  const mode = chosen ?? usual ?? 'wifi';

  /** Opens the way if need be: whoever asks for a code wants it to lead somewhere. */
  const findWay = async ({ check, open }: PairingReach) => {
    const state = await check();
    const way = chosen ?? findWorkingMode(state) ?? 'wifi';
    const isShut = way !== 'https' && !linkByMode(way, state, 'code');
    return { way, state: isShut ? await open(way) : state };
  };
  const create = () =>
    run('create', async () => {
      const options: PairingOptions = {
        label: t('Tolva · Новое устройство'),
        ttlMs: PAIRING_CODE_TTL_MS,
        scopes: isAdmin ? ['admin', 'client'] : ['client'],
      };
      const keep = (code: PairingCode, link: string | null) => {
        const knownIds = engine.get().devices.map(({ id }) => id);
        setOffer({ code, link, isAdmin, knownIds });
      };
      if (!reach) {
        const offered = await offerCode(engine.api, options);
        return offered ? keep(offered.code, offered.link) : setError(t(NO_WAY_HERE));
      }
      const { way, state } = await findWay(reach);
      if (!linkByMode(way, state, 'code')) {
        return setError(state.error ?? t(whyUnreachable(way, state)));
      }
      const code = await createPairing(engine.api, options);
      keep(code, linkByMode(way, state, code.code));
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
        <OpenOffer offer={offer} isBusy={running !== null} onRevoke={revoke} onProblem={setError} />
      ) : (
        <>
          {!isCloud && <PairingWay mode={mode} state={reach?.state} />}
          <div>
            <Button variant="primary" disabled={running !== null} onClick={create}>
              {running === 'create' && <Spinner />}
              {isCloud ? t('Создать QR для входа с телефона') : t('Создать код подключения')}
            </Button>
          </div>
        </>
      )}
      {error && <FormError>{error}</FormError>}
      {!offer && (
        <PairingChoices
          mode={isCloud ? null : mode}
          onMode={(next) => {
            setChosen(next);
            clear();
          }}
          isNeeded={error !== null}
          isAdmin={isAdmin}
          onAdmin={setAdmin}
        />
      )}
    </section>
  );
}
