/*
 * Renders the limits of an invite, with the kind of budget following the route of the plan: tokens
 * for 'sponsor', dollars otherwise. Duration and number of guests are offered on both routes.
 * Their choices are numbers, but the rows work with strings, so values pass through `String` on
 * the way in and `Number` on the way back. A duration of 0 survives this as '0' and gets the text
 * for no term, whereas null would return as NaN.
 */
import { isNumber } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SHARE_PEOPLE_CHOICES, SHARE_TERM_CHOICES } from '../sharePresets';
import { DollarLimit } from './DollarLimit';
import type { SheetPartProps } from './sharePlan';
import { ChoiceRow } from './shareSheetRows';
import { pickSubscription } from './subscriptions';
import { TokenLimit } from './TokenLimit';

/** The limit, the duration and the number of guests. */
export function LimitsStep({ form, plan, payingAccounts, change }: SheetPartProps) {
  const { t } = useI18n();
  // Used only to tell `TokenLimit` whether a remaining quota is known. Without a subscription,
  // `remainingPct` is undefined and `hasQuota` is false.
  const subscription = pickSubscription(
    payingAccounts.subscriptions,
    form.subscriptionId,
    plan.choice?.instanceId,
  );
  // Controls the note that the limit is shared by all guests, which also needs more than one
  // person. On the dollar route a blank amount means there is no limit to share, so the note is
  // left out.
  const hasLimit = plan.route === 'sponsor' || form.dollars.trim() !== '';
  return (
    <SettingsGroup
      title={t('2 · Лимиты')}
      testId="r19-limits"
      dataAttributes={{ 'data-r19-limits': '' }}
    >
      {plan.route === 'sponsor' ? (
        <TokenLimit
          limit={form.tokens}
          hasQuota={isNumber(subscription?.remainingPct)}
          onChange={(tokens) => change({ tokens })}
        />
      ) : (
        <DollarLimit form={form} change={change} />
      )}
      <ChoiceRow
        hasTabStops
        label={t('Срок доступа')}
        options={SHARE_TERM_CHOICES.map((days) => ({
          value: String(days),
          label: days ? t('{value0} дн', { value0: days }) : t('без срока'),
          dataAttributes: { 'data-r19-days': String(days) },
        }))}
        value={String(form.days)}
        onChange={(days) => change({ days: Number(days) })}
      />
      <ChoiceRow
        hasTabStops
        label={t('Сколько человек')}
        note={form.people > 1 && hasLimit && t('Лимит один на всех.')}
        options={SHARE_PEOPLE_CHOICES.map((people) => ({
          value: String(people),
          label: people,
          dataAttributes: { 'data-r19-people': String(people) },
        }))}
        value={String(form.people)}
        onChange={(people) => change({ people: Number(people) })}
      />
    </SettingsGroup>
  );
}
