/*
 * Lets the owner choose the account and the models that serve guests on the sponsor route, and the
 * name that guests will read. The plan supplies what is valid now, namely the choice, the accounts
 * and what is missing, while each control sends a partial form through change. The parent then
 * builds a new plan and passes it down again. With a choice, the account and model rows are shown;
 * without one, an alert and a way to the settings take their place. Account, model and
 * subscription depend on one another, so the handlers below update them together.
 */
import type { ComponentProps } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { TextField } from '../../shell/kit/TextField';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { PaySourceChips } from './PaySourceChips';
import { SubscriptionCard } from './SubscriptionCard';
import { findMissingModelReason, type SheetPartProps } from './sharePlan';
import { ChoiceRow, SelectRow } from './shareSheetRows';
import { pickSubscription } from './subscriptions';

/** Selects which of the owner's model accounts answers the guests, and with which models. */
export function SponsorStep(part: SheetPartProps) {
  const { t } = useI18n();
  const { form, plan, payingAccounts, change } = part;
  const { choice, accounts, unlisted, hasPool } = plan;
  // While the list loads, the chips are told that a subscription exists. Otherwise their hint
  // about a missing cloud subscription could flash up before the answer is known.
  const { subscriptions, isLoading } = payingAccounts;
  // The bot's own account may be absent from the list, but it can still be selected, so it counts
  // here as well.
  const allAccounts = [...accounts, ...(unlisted ? [unlisted] : [])];
  const selectSubscription = (subscriptionId: string) => {
    // True if the subscription belongs to a listed account other than the current one; only then
    // must the account change with it.
    const isOther =
      subscriptionId !== choice?.instanceId && allAccounts.some(({ id }) => id === subscriptionId);
    // With a as the current account, picking a listed b sets both ids to b and clears the model,
    // because the old model belonged to a. Picking a itself, or an id that is not listed, sets the
    // subscription alone, since spreading false adds no fields.
    change({ subscriptionId, ...(isOther && { instanceId: subscriptionId, modelId: '' }) });
  };
  // Trimmed for the preview only. The field keeps the raw text, so spaces can be typed between
  // words, and a name made of spaces shows no hint.
  const name = form.sponsorName.trim();
  return (
    <SettingsGroup
      title={t('seq81.sub_row')}
      testId="seq73-sponsor"
      dataAttributes={{ 'data-seq73-sponsor': '' }}
    >
      <p className="share-note">{t('seq73.sponsor_note')}</p>
      <PaySourceChips hasSubscription={isLoading || subscriptions.length > 0} hasPool={hasPool} />
      <SubscriptionCard
        {...payingAccounts}
        picked={pickSubscription(subscriptions, form.subscriptionId, choice?.instanceId)}
        modelId={choice?.modelId ?? ''}
        onPick={selectSubscription}
        onSwitchToPool={hasPool ? () => change({ route: 'pool' }) : undefined}
      />
      {choice ? <AccountChoice {...part} choice={choice} /> : <NoAccount {...part} />}
      <div className="share-field">
        <TextField
          label={t('seq73.sponsor_name')}
          hint={
            name &&
            t('Гость прочтёт: «{value0}».', { value0: t('iux.invited_by', { value0: name }) })
          }
          placeholder={t('seq73.sponsor_name_ph')}
          maxLength={80}
          autoComplete="nickname"
          value={form.sponsorName}
          onChange={({ target }) => change({ sponsorName: target.value })}
          data-seq73-sponsor-name=""
        />
      </div>
    </SettingsGroup>
  );
}

/**
 * The props are spread first, so a caller can add data attributes but cannot replace the class or
 * the role.
 */
const Alert = (props: ComponentProps<'p'>) => <p {...props} className="share-alert" role="alert" />;

/**
 * Lists the accounts that the owner can select. The bot's own account is added if it is not among
 * them.
 */
const listAccounts = ({ accounts, unlisted }: SheetPartProps['plan']) => [
  ...(unlisted ? [{ ...unlisted, dataAttributes: { 'data-seq81-unlisted': '' } }] : []),
  ...accounts,
];

/**
 * The model is cleared because it belongs to the account that is being left. The subscription is
 * cleared too, so that an earlier pick does not compete with the new account when the card chooses
 * what to show.
 */
const pickAccount = (instanceId: string) => ({ instanceId, modelId: '', subscriptionId: '' });

interface AccountChoiceProps extends SheetPartProps {
  choice: NonNullable<SheetPartProps['plan']['choice']>;
}

/**
 * Shows the current choice even if part of it is lost. A lost account or model leaves its row
 * without a selection, next to an alert, so the owner has to pick again. If the account offers no
 * list of models, the chosen model becomes the only option. The row for allowing all models or
 * just one needs at least two models.
 */
function AccountChoice({ form, plan, change, choice }: AccountChoiceProps) {
  const { t } = useI18n();
  const { models, missing } = plan;
  // Also disables both model rows, since models cannot be chosen sensibly until there is an
  // account.
  const isAccountMissing = missing === 'account';
  // Writes the account along with the model, so the form holds them as a pair. Allowing a single
  // model uses this too and thereby fixes the model shown at that moment; allowing all leaves the
  // pair untouched.
  const pickModel = (modelId: string) => ({ instanceId: choice.instanceId, modelId });
  return (
    <>
      {isAccountMissing && <Alert data-seq73-instance-lost="">{t('seq73.instance_lost')}</Alert>}
      {missing === 'model' && <Alert data-seq73-model-lost="">{t('seq73.model_lost')}</Alert>}
      <SelectRow
        label={t('seq73.subscription')}
        options={listAccounts(plan)}
        value={isAccountMissing ? null : choice.instanceId}
        onChange={(instanceId) => change(pickAccount(instanceId))}
        dataAttributes={{ 'data-seq73-instance': '' }}
      />
      <SelectRow
        label={t('seq73.model')}
        options={models.length > 0 ? models : [{ id: choice.modelId, label: choice.modelLabel }]}
        value={missing === 'model' ? null : choice.modelId}
        onChange={(modelId) => change(pickModel(modelId))}
        disabled={isAccountMissing}
        dataAttributes={{ 'data-seq73-model': '' }}
      />
      {!choice.modelId && <Alert data-seq73-no-model="">{t('seq73.no_model_block')}</Alert>}
      {models.length > 1 && (
        <ChoiceRow
          label={t('seq73.allowed')}
          options={[
            {
              value: 'all',
              label: t('seq73.allowed_all', { value0: models.length }),
              dataAttributes: { 'data-seq73-allowed': 'all' },
            },
            {
              value: 'one',
              label: t('seq73.allowed_only', { value0: choice.modelLabel }),
              dataAttributes: { 'data-seq73-allowed': 'one' },
            },
          ]}
          value={form.allowsAllModels ? 'all' : 'one'}
          disabled={isAccountMissing}
          onChange={(allowed) =>
            change(
              allowed === 'all'
                ? { allowsAllModels: true }
                : { ...pickModel(choice.modelId), allowsAllModels: false },
            )
          }
        />
      )}
      <p className="share-note" data-seq73-summary="">
        {t('iux.provider_by', { value0: choice.providerLabel })} · {choice.modelLabel}
      </p>
    </>
  );
}

/** Shown while no account can answer the guests. */
function NoAccount({ plan, change }: SheetPartProps) {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  // Offered for a new selection only if an earlier choice was lost and there is something to
  // choose from. That row starts with no value, so nothing looks selected before the owner acts.
  const accounts = listAccounts(plan);
  return (
    <>
      <Alert data-seq73-no-model="">
        {t(findMissingModelReason(plan) ?? 'seq73.no_model_block')}
      </Alert>
      <div className="share-field">
        {/* The settings open above this sheet, also on phones. Closing them returns here. */}
        <Button size="sm" onClick={() => navigation.open('settings', { settingsTab: 'ai' })}>
          {t('ИИ и модели')}
        </Button>
      </div>
      {plan.missing === 'choice' && accounts.length > 0 && (
        <SelectRow
          label={t('seq73.subscription')}
          options={accounts}
          value={null}
          onChange={(instanceId) => change(pickAccount(instanceId))}
          dataAttributes={{ 'data-seq73-instance': '', 'data-seq81-repick': '' }}
        />
      )}
    </>
  );
}
