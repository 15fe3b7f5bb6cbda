/*
 * Creates a further subscription account and passes it to the parent, so that the user can sign in
 * to it. The chosen kind and the trimmed name go to the engine, then the instance list is
 * refreshed and searched for the id from the answer. The shared action supplies the running state
 * and the error to the form, and the dialog closes only after success.
 */
import { useState } from 'react';
import {
  addProviderAccount,
  type ProviderAccountKind,
} from '../../../engine/endpoints/providerSignIn';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { FormDialog } from './FormDialog';

/**
 * The keys are the values sent to the engine, option is the text in the select field, and name is
 * the suggested account name. The Record type makes the compiler demand an entry for each account
 * kind.
 */
const kinds: Record<ProviderAccountKind, { option: string; name: string }> = {
  claude: { option: 'Claude', name: 'Claude #2' },
  chatgpt: { option: 'ChatGPT / Codex', name: 'ChatGPT #2' },
  antigravity: { option: 'Google / Antigravity', name: 'Google #2' },
};

interface AddAccountDialogProps {
  onClose: () => void;
  onCreated: (account: ProviderInstance) => void;
}

/** Adds another account of a subscription. The user then signs in to it. */
export function AddAccountDialog({ onClose, onCreated }: AddAccountDialogProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [kind, setKind] = useState<ProviderAccountKind>('claude');
  const [typedName, setName] = useState(kinds.claude.name);
  const action = useAction();
  const name = typedName.trim();

  const create = async () => {
    // Declared outside the action, because the result of run is used only as a success flag and
    // the account has to be carried out separately.
    let account: ProviderInstance | undefined;
    const isCreated = await action.run('create', async () => {
      const answer = await addProviderAccount(engine.api, kind, name);
      const isNew = ({ instanceId }: ProviderInstance) => instanceId === answer.instanceId;
      const fresh = await engine.refreshInstances();
      // The refreshed entry is preferred. The list in the answer is the fallback if the refresh
      // gave no list or does not contain the new account yet.
      account = fresh?.find(isNew) ?? answer.instances.find(isNew);
      engine.setNotice(
        t('Аккаунт создан. Теперь войдите в него; существующие аккаунты не изменились.'),
      );
    });
    // A failure leaves the dialog open with the typed name intact, ready for another try.
    if (!isCreated) return;
    // If neither list held the account, the dialog still closes, but onCreated is not called,
    // since there is nothing to open.
    if (account) onCreated(account);
    onClose();
  };

  return (
    <FormDialog
      eyebrow={t('Несколько аккаунтов')}
      title={t('Добавить аккаунт')}
      action={action}
      submitText={t('Создать и войти')}
      isComplete={name !== ''}
      onSubmit={create}
      onClose={onClose}
    >
      <p>{t('Движок создаст отдельный профиль подписки и откроет для него защищённый вход.')}</p>
      <SelectField
        label={t('iux.provider')}
        value={kind}
        disabled={action.running !== null}
        options={Object.entries(kinds).map(([id, { option }]) => [id, option])}
        onChange={(id) => {
          // The cast holds because the options are built from the keys of kinds.
          const next = id as ProviderAccountKind;
          setKind(next);
          // Changing the kind replaces a name typed by the user too, so that a suggestion for one
          // service does not stick to another.
          setName(kinds[next].name);
          action.setError(null);
        }}
      />
      <TextField
        label={t('Имя аккаунта')}
        data-autofocus=""
        autoComplete="off"
        maxLength={80}
        value={typedName}
        onChange={(event) => setName(event.target.value)}
      />
    </FormDialog>
  );
}
