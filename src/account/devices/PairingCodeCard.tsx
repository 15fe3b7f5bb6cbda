import { useEffect, useId, useState } from 'react';
import { engineLocation, onCloudHost } from '../../engine/client/addresses';
import { cancelPairing, createPairing } from '../../engine/endpoints/devices';
import { PAIRING_CODE_TTL_MS } from '../../engine/pairingCode';
import type { PairingCode, PairingOptions } from '../../engine/records/workspaceTypes';
import { hasFullAccess } from '../../engine/session';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import type { CompanionState } from './companion';
import { type Offer, OpenOffer } from './OpenOffer';
import { NO_WAY_HERE, offerCode } from './offeredLink';
import {
  findWorkingMode,
  linkByMode,
  modeOfPage,
  PAIRING_MODES,
  type PairingMode,
  whyUnreachable,
} from './pairingModes';
import './devices.css';

interface PairingCodeCardProps {
  /** At the engine's own computer: by which ways a phone could come, and a look that tries them. */
  reach?: { state: CompanionState | null; check: () => Promise<CompanionState> } | undefined;
}

/** Gives a one-time code to a new device, with its QR picture. */
export function PairingCodeCard({ reach }: PairingCodeCardProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, setError } = useAction();
  const [offer, setOffer] = useState<Offer | null>(null);
  const [isAdmin, setAdmin] = useState(false);
  /** Somebody wanted a code while no phone could have used it. */
  const [isTooEarly, setTooEarly] = useState(false);
  const [chosen, setChosen] = useState<PairingMode | null>(null);
  // A device gives away no more than it has.
  const mayGiveAll = useStore(engine, hasFullAccess);
  const isCloud = onCloudHost();
  const open = reach ? reach.state && findWorkingMode(reach.state) : modeOfPage(engineLocation());
  const mode = chosen ?? open ?? 'tailscale';
  const isShut = reach?.state && !linkByMode(mode, reach.state, 'code');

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
      const state = await reach.check();
      // Another way may have opened since the last look.
      const way = chosen ?? findWorkingMode(state);
      if (!way || !linkByMode(way, state, 'code')) return setTooEarly(true);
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
          {!isCloud && <ModeChoice mode={mode} onChoose={setChosen} />}
          {mayGiveAll && (
            <label className="devices__admin">
              <input
                type="checkbox"
                checked={isAdmin}
                onChange={({ target }) => setAdmin(target.checked)}
              />
              <span>
                {t('Разрешить управлять подписками и настройками (admin)')}
                <small>
                  {isAdmin
                    ? t('Устройство сможет подключать подписки, менять ботов и настройки.')
                    : t('По умолчанию — только чат и подтверждения.')}
                </small>
              </span>
            </label>
          )}
          <p>{t('Код одноразовый и живёт до 5 минут (сейчас 3). Отозвать — 1 клик.')}</p>
          <div>
            <Button
              // At the engine's computer the panel above has the first action of the page.
              variant={reach ? 'secondary' : 'primary'}
              disabled={running !== null}
              onClick={create}
            >
              {running === 'create' && <Spinner />}
              {isCloud ? t('Создать QR для входа с телефона') : t('Создать код подключения')}
            </Button>
          </div>
        </>
      )}
      {isTooEarly && isShut && !offer && (
        <p role="alert">{t(whyUnreachable(mode, reach.state ?? {}))}</p>
      )}
      {error && <p role="alert">{error}</p>}
    </section>
  );
}

interface ModeChoiceProps {
  mode: PairingMode;
  onChoose: (mode: PairingMode) => void;
}

function ModeChoice({ mode, onChoose }: ModeChoiceProps) {
  const { t } = useI18n();
  const titleId = useId();
  const chosen = PAIRING_MODES.find(({ id }) => id === mode);
  return (
    <div className="devices__modes">
      <strong id={titleId}>{t('Как телефон найдёт компьютер')}</strong>
      <RadioGroup
        name="pair-mode566"
        labelledBy={titleId}
        options={PAIRING_MODES.map(({ id, label }) => ({ id, label: t(label) }))}
        value={mode}
        onChoose={(id) => onChoose(id as PairingMode)}
      />
      {chosen && <p>{t(chosen.hint)}</p>}
    </div>
  );
}
