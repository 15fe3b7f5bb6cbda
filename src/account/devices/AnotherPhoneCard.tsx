/*
 * Renders a settings card about using Tolva on a second phone, with a button that hands over to
 * the parent through onGetCode. The card keeps no state of its own: on each render it takes the
 * engine address and chooses between instructions with that address and a hint about the network
 * the computer has to join.
 */
import { Smartphone } from 'lucide-react';
import { engineLocation } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { isReachableByOthers } from './pairingCodeLink';
import { getPageMode, modeRequirements } from './pairingModes';

/** Explains how to open this Tolva on another phone, or what is missing for that. */
export function AnotherPhoneCard({ onGetCode }: { onGetCode: () => void }) {
  const { t } = useI18n();
  // Both the check for reachability and the requirement for the phone are derived from this one
  // location, so the address shown and the advice beside it belong together.
  const currentLocation = engineLocation();
  return (
    <section className="surface-card settings-card" data-another-phone="">
      <header className="settings-card__head">
        <Smartphone aria-hidden="true" />
        <h3>{t('Tolva на другом телефоне')}</h3>
      </header>
      {isReachableByOthers(currentLocation.origin) ? (
        <p>
          {t('Откройте там {value0} и введите код отсюда.', { value0: currentLocation.origin })}{' '}
          {t(modeRequirements[getPageMode(currentLocation)])}
        </p>
      ) : (
        <p>
          {t(
            'Компьютер, на котором работает Tolva, должен быть в домашней сети Wi‑Fi или в Tailscale. Тогда код отсюда покажет адрес для телефона.',
          )}
        </p>
      )}
      <div>
        <Button variant="primary" onClick={onGetCode}>
          {t('Перейти к коду')}
        </Button>
      </div>
    </section>
  );
}
