import type { ComponentProps } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { TextField } from '../../shell/kit/TextField';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ChoiceRow, SelectRow } from './controls';
import { PaySourceChips } from './PaySourceChips';
import { SubscriptionCard } from './SubscriptionCard';
import type { SheetPartProps } from './sharePlan';
import { assumeSubscription } from './subscriptions';
import { useSubscriptions } from './useSubscriptions';

/** Which account of the owner answers the guests, and with which of its models. */
export function SponsorStep({ form, plan, change }: SheetPartProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const known = useSubscriptions();
  const { choice, accounts, isSubscription, unlisted, models, lost, hasPool } = plan;
  if (!choice) return null;
  const isAccountLost = lost === 'account';
  const instance = instances.find(({ instanceId }) => instanceId === choice.instanceId);
  const told = known?.find(({ instanceId }) => instanceId === choice.instanceId);
  const subscription = told ?? (instance && assumeSubscription(instance));
  const name = form.sponsorName.trim();
  const pickModel = (modelId: string) => ({ instanceId: choice.instanceId, modelId });

  return (
    <SettingsGroup
      title={t('seq81.sub_row')}
      testId="seq73-sponsor"
      marks={{ 'data-seq73-sponsor': '' }}
    >
      <p className="share-note">
        {t(
          isSubscription
            ? 'seq73.sponsor_note'
            : 'Гостю отвечает ваша модель. Сменить её он может только на те, что вы разрешите.',
        )}
      </p>
      <PaySourceChips
        own={isSubscription ? null : choice.providerLabel}
        hasSubscription={accounts.length > 0}
        hasPool={hasPool}
      />
      {isAccountLost && <Alert data-seq73-instance-lost="">{t('seq73.instance_lost')}</Alert>}
      {lost === 'model' && <Alert data-seq73-model-lost="">{t('seq73.model_lost')}</Alert>}
      <SelectRow
        label={t('seq73.subscription')}
        options={[
          ...(unlisted ? [{ ...unlisted, marks: { 'data-seq81-unlisted': '' } }] : []),
          ...accounts,
        ]}
        value={isAccountLost ? null : choice.instanceId}
        onChange={(instanceId) => change({ instanceId, modelId: '' })}
        mark="data-seq73-instance"
      />
      {subscription && !isAccountLost && (
        <SubscriptionCard
          key={subscription.instanceId}
          subscription={subscription}
          isAssumed={known !== null && !told}
          modelId={choice.modelId}
          onSwitchToPool={hasPool ? () => change({ route: 'pool' }) : undefined}
        />
      )}
      <SelectRow
        label={t('seq73.model')}
        options={models.length > 0 ? models : [{ id: choice.modelId, label: choice.modelLabel }]}
        value={lost === 'model' ? null : choice.modelId}
        onChange={(modelId) => change(pickModel(modelId))}
        disabled={isAccountLost}
        mark="data-seq73-model"
      />
      {models.length > 1 && (
        <ChoiceRow
          label={t('seq73.allowed')}
          options={[
            {
              value: 'all',
              label: t('seq73.allowed_all', { value0: models.length }),
              marks: { 'data-seq73-allowed': 'all' },
            },
            {
              value: 'one',
              label: t('seq73.allowed_only', { value0: choice.modelLabel }),
              marks: { 'data-seq73-allowed': 'one' },
            },
          ]}
          value={form.allowsAll ? 'all' : 'one'}
          disabled={isAccountLost}
          onChange={(allowed) =>
            change(
              allowed === 'all'
                ? { allowsAll: true }
                : { ...pickModel(choice.modelId), allowsAll: false },
            )
          }
        />
      )}
      <div className="share-field">
        <TextField
          label={t('seq73.sponsor_name')}
          hint={
            name
              ? t('Гость прочтёт: «{value0}».', { value0: t('iux.invited_by', { value0: name }) })
              : t('Так вас увидят те, кого вы пригласите. Можно не указывать.')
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

const Alert = (props: ComponentProps<'p'>) => <p {...props} className="share-alert" role="alert" />;
