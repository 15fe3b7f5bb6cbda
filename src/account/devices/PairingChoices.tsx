/*
 * Shows the choices made before a pairing code is created: the way the phone reaches the computer,
 * and whether it gets admin rights. Both values belong to the parent, which passes them in and
 * receives changes through `onMode` and `onAdmin`. The component only decides which controls
 * appear.
 */
import { useId } from 'react';
import { hasFullAccess } from '../../engine/session';
import { useI18n } from '../../i18n/I18nProvider';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PAIRING_MODES, type PairingMode } from './pairingModes';

interface PairingChoicesProps {
  /** Null if there is only one mode. */
  mode: PairingMode | null;
  /**
   * Receives an id that came out of `PAIRING_MODES`, which is why the cast from the radio group's
   * value holds.
   */
  onMode: (mode: PairingMode) => void;
  isAdmin: boolean;
  onAdmin: (isAdmin: boolean) => void;
}

/** Chooses how the phone connects and which permissions it gets. */
export function PairingChoices({ mode, onMode, isAdmin, onAdmin }: PairingChoicesProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Ties the heading to the radio group as its accessible name; a generated id stays unique if the
  // card appears twice.
  const titleId = useId();
  // A device cannot grant more permissions than it has.
  const canGrantAdmin = useStore(engine, hasFullAccess);
  // With a null mode no entry matches, so `chosen` is undefined and the whole radio block is left
  // out.
  const chosen = PAIRING_MODES.find(({ id }) => id === mode);
  return (
    <>
      {chosen && (
        <div className="devices__modes">
          <strong id={titleId}>{t('Как телефон найдёт компьютер')}</strong>
          <RadioGroup
            name="pair-mode566"
            labelledBy={titleId}
            options={PAIRING_MODES.map(({ id, label }) => ({ id, label: t(label) }))}
            value={chosen.id}
            onChoose={(id) => onMode(id as PairingMode)}
          />
          <p>{t(chosen.hint)}</p>
        </div>
      )}
      {canGrantAdmin && (
        <label className="devices__admin">
          <input
            type="checkbox"
            checked={isAdmin}
            onChange={({ target }) => onAdmin(target.checked)}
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
    </>
  );
}
