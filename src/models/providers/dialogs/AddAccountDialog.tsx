import { type FormEvent, useState } from 'react';
import {
  addProviderAccount,
  type ProviderAccountKind,
} from '../../../engine/endpoints/providerSignIn';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Field } from '../../../shell/kit/Field';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextField } from '../../../shell/kit/TextField';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { ProviderModal } from './ProviderModal';

const kinds: Record<ProviderAccountKind, { option: string; name: string }> = {
  claude: { option: 'Claude', name: 'Claude #2' },
  chatgpt: { option: 'ChatGPT / Codex', name: 'ChatGPT #2' },
  antigravity: { option: 'Google / Antigravity', name: 'Google #2' },
};

interface AddAccountDialogProps {
  onClose: () => void;
  onCreated: (account: ProviderInstance) => void;
}

/** Makes room for one more subscription; the sign-in to it follows. */
export function AddAccountDialog({ onClose, onCreated }: AddAccountDialogProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const [kind, setKind] = useState<ProviderAccountKind>('claude');
  const [typedName, setName] = useState(kinds.claude.name);
  const { running, run, error, setError } = useAction();
  const isBusy = running !== null;
  const name = typedName.trim();

  const create = async (event: FormEvent) => {
    event.preventDefault();
    let account: ProviderInstance | undefined;
    const isCreated = await run('create', async () => {
      const answer = await addProviderAccount(engine.api, kind, name);
      const isNew = ({ instanceId }: ProviderInstance) => instanceId === answer.instanceId;
      const fresh = await engine.refreshInstances();
      account = fresh?.find(isNew) ?? answer.instances.find(isNew);
      engine.setNotice(
        t('Аккаунт создан. Теперь войдите в него; существующие аккаунты не изменились.'),
      );
    });
    if (!isCreated) return;
    if (account) onCreated(account);
    onClose();
  };

  return (
    <ProviderModal
      eyebrow={t('Несколько аккаунтов')}
      title={t('Добавить аккаунт')}
      isBusy={isBusy}
      onClose={onClose}
    >
      <form className="provider-form" onSubmit={create}>
        <p>
          {t(
            'Движок создаст отдельный профиль подписки. После создания откроется отдельный защищённый вход.',
          )}
        </p>
        <Field label={t('iux.provider')}>
          {(control) => (
            <select
              {...control}
              className="text-input"
              value={kind}
              disabled={isBusy}
              onChange={(event) => {
                const next = event.target.value as ProviderAccountKind;
                setKind(next);
                setName(kinds[next].name);
                setError(null);
              }}
            >
              {Object.entries(kinds).map(([id, { option }]) => (
                <option key={id} value={id}>
                  {option}
                </option>
              ))}
            </select>
          )}
        </Field>
        <TextField
          label={t('Имя аккаунта')}
          data-autofocus=""
          autoComplete="off"
          maxLength={80}
          value={typedName}
          onChange={(event) => setName(event.target.value)}
        />
        {error && <p role="alert">{error}</p>}
        <footer className="dialog-actions">
          <Button disabled={isBusy} onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant="primary" type="submit" disabled={isBusy || !name}>
            {isBusy && <Spinner />}
            {t('Создать и войти')}
          </Button>
        </footer>
      </form>
    </ProviderModal>
  );
}
