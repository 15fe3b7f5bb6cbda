import { useCallback } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Screen } from '../../shell/screens/Screen';
import type { PasskeyStatus } from '../passkeys/listPasskeys';
import { passkeyOfferMemory } from '../security/passkeyOffer';

/** Passkeys and the authenticator app, which an account has before it has a workspace. */
export function CloudSecurity() {
  const { t } = useI18n();
  const noteState = useCallback((status: PasskeyStatus | null) => {
    // Who has a passkey is not asked later whether they want one.
    if (!status?.items.some(({ revokedAt }) => !revokedAt)) return;
    passkeyOfferMemory.set('enabled');
  }, []);
  return (
    <section className="cabinet576__card" aria-labelledby="cabinet576-security">
      <h2 id="cabinet576-security" className="eyebrow">
        {t('Безопасность входа')}
      </h2>
      <Screen name="PasskeysPanel" props={{ signedIn: true, onStateChange: noteState }} />
    </section>
  );
}
