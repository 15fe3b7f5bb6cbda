import { useCallback } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Screen } from '../../shell/screens/Screen';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeyOfferMemory } from '../security/passkeyOfferRules';

/** The passkeys and the authenticator app. An account can have both before it has a workspace. */
export function CloudSecurity() {
  const { t } = useI18n();
  const rememberPasskey = useCallback((status: PasskeyStatus | null) => {
    // Users who have a passkey do not get the passkey offer later.
    if (!status?.items.some(({ revokedAt }) => !revokedAt)) return;
    passkeyOfferMemory.set('enabled');
  }, []);
  return (
    <section className="cabinet576__card" aria-labelledby="cabinet576-security">
      <h2 id="cabinet576-security" className="eyebrow">
        {t('Безопасность входа')}
      </h2>
      <Screen name="PasskeysPanel" props={{ signedIn: true, onStateChange: rememberPasskey }} />
    </section>
  );
}
