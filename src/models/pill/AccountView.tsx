/*
 * Lists the accounts that can run a thread and reports the chosen one together with a suitable
 * model. The view keeps no state of its own: the selection, the saving marker and the error come
 * from the parent. A click finds the account by its id, changeAccount works out the new selection,
 * and onChoose passes it up. Choosing the current account only goes back.
 */
import { useId } from 'react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { providerAccountLabel } from '../accounts';
import { changeModel } from '../chooser/changeSelection';
import { instanceModelOptions } from '../instances';
import { BackButton } from './BackButton';

interface AccountViewProps {
  instances: ProviderInstance[];
  selection: ModelSelection | null;
  /**
   * Passed on to the radio group, which also supplies the name that onChoose receives as its
   * second argument.
   */
  saving: string | null;
  error: string | null;
  onBack: () => void;
  /** The selection is null if the account has no model. */
  onChoose: (selection: ModelSelection | null, saving: string) => void;
  /**
   * Without this function the connect button is not shown.
   */
  onConnect?: () => void;
}

/**
 * Selects another account and keeps the model if the account has it, else uses the account's
 * default model.
 */
function changeAccount(account: ProviderInstance, previous: ModelSelection | null) {
  // The same option list gives the number of models in the account's note.
  const available = instanceModelOptions(account);
  const isOffered = available.some(({ id }) => id === previous?.model);
  // The first usable value wins: the previous model if offered, then the default, then the first
  // option. If "m1" was used and the account offers "m2" and "m3" with default "m3", the result is
  // "m3". With no default it is "m2".
  const model = (isOffered && previous?.model) || account.models.default || available[0]?.id;
  // The previous selection goes along so that changeModel can take it into account. Null tells the
  // parent that the account has no model to run.
  return model ? changeModel(account, model, previous ?? undefined) : null;
}

/** Selects the account that runs a thread. */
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
  // Labels are made from this same filtered list, so an account is named in relation to the others
  // shown here.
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
            // The current account needs no change, so nothing is reported and a model chosen
            // earlier is not recalculated. An id without a matching account is ignored.
            if (id === selection?.instanceId) onBack();
            else if (account) onChoose(changeAccount(account, selection), name);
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
