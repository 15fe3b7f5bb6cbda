/*
 * Renders one radio button for each scope that telegramScopes allows for the invitation. The
 * selection lives in redeem, which sends it with the claim, so this component only reads and sets
 * it.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { telegramHistoryScopeLabels } from '../sharePresets';
import { telegramScopes } from './redeemRequest';
import type { Redeem } from './useRedeem';

/** Selects how much of the user's Telegram history the bot can use. */
export function TelegramHistory({ redeem }: { redeem: Redeem }) {
  const { t } = useI18n();
  const { invitation, scope, setScope } = redeem;
  // The spread comes first so that the text for recent_50 replaces the shared one.
  const labels = { ...telegramHistoryScopeLabels, recent_50: 'seq81.tg_recent' };
  return (
    <fieldset className="redeem__history" data-r19-history-scope="">
      <legend>{t('Что бот возьмёт из Telegram')}</legend>
      {telegramScopes(invitation).map((one) => (
        <label key={one} data-seq81-tg-scope={one}>
          <input
            type="radio"
            name="r19-scope"
            checked={one === scope}
            onChange={() => setScope(one)}
          />
          {t(labels[one])}
        </label>
      ))}
    </fieldset>
  );
}
