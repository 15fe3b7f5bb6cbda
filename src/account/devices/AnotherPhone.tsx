/*
 * Tells the user how to open Tolva on a second phone, and offers a button that leads to the
 * pairing code. The address of the engine decides the text: if others can reach it, the card shows
 * that address and what the phone needs for it, otherwise it explains what the computer lacks.
 */
import { Smartphone } from 'lucide-react';
import { engineLocation } from '../../engine/client/addresses';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { isForOthers } from './offeredLink';
import { modeOfPage, phoneNeeds } from './pairingModes';

/** How one comes into this Tolva on a second phone, in a sentence, or what that would need. */
export function AnotherPhone({ onGetCode }: { onGetCode: () => void }) {
  const { t } = useI18n();
  // The same address is tested, shown and used to pick the sentence about the phone, so the three
  // cannot contradict each other.
  const here = engineLocation();
  return (
    <section className="surface-card settings-card" data-another-phone="">
      <header className="settings-card__head">
        <Smartphone aria-hidden="true" />
        <h3>{t('Tolva на другом телефоне')}</h3>
      </header>
      {isForOthers(here.origin) ? (
        <p>
          {t('Откройте там {value0} и введите код отсюда.', { value0: here.origin })}{' '}
          {t(phoneNeeds[modeOfPage(here)])}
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
