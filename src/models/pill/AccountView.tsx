import { useId } from 'react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { providerAccountLabel } from '../accounts';
import { moveToModel } from '../chooser/rules';
import { instanceModelOptions } from '../instances';
import { BackButton } from './BackButton';

interface AccountViewProps {
  instances: ProviderInstance[];
  selection: ModelSelection | null;
  saving: string | null;
  error: string | null;
  onBack: () => void;
  /** Null: the account has no model. */
  onChoose: (selection: ModelSelection | null, saving: string) => void;
  onConnect?: () => void;
}

/** The same model at another account, else the one that the account begins with. */
function moveToAccount(account: ProviderInstance, old: ModelSelection | null) {
  const offered = instanceModelOptions(account);
  const isOffered = offered.some(({ id }) => id === old?.model);
  const model = (isOffered && old?.model) || account.models.default || offered[0]?.id;
  return model ? moveToModel(account, model, old ?? undefined) : null;
}

/** On which of the user's accounts a thread runs. */
export function AccountView({
  instances,
  selection,
  saving,
  error,
  onBack,
  onChoose,
  onConnect,
}: AccountViewProps) {
  const { t } = useI18n();
  const headingId = useId();
  const accounts = shareableInstances(instances);
  return (
    <>
      <BackButton id={headingId} label={t('account88p1.row')} onClick={onBack} />
      <p className="model-sheet__lead">{t('account88p1.lead')}</p>
      {accounts.length > 0 ? (
        <RadioGroup
          name="account"
          isList
          labelledBy={headingId}
          options={accounts.map((account) => ({
            id: account.instanceId,
            label: providerAccountLabel(account, accounts),
            note: t('account88p1.models', { value0: instanceModelOptions(account).length }),
            title: account.displayName,
          }))}
          value={selection?.instanceId}
          saving={saving}
          onChoose={(id, name) => {
            const account = accounts.find((one) => one.instanceId === id);
            if (id === selection?.instanceId) onBack();
            else if (account) onChoose(moveToAccount(account, selection), name);
          }}
        />
      ) : (
        <p className="model-sheet__lead">{t('Нет подключённых провайдеров')}</p>
      )}
      {error && <FormError>{error}</FormError>}
      {onConnect && <Button onClick={onConnect}>{t('account88p1.connect')}</Button>}
    </>
  );
}
