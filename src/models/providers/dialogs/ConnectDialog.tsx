/*
 * Shows one select for both providers and servers, and below it the form that fits the choice. The
 * chosen id decides everything: an id from the fixed server list gives a kind and so a ServerForm,
 * while other ids lead to ProviderWays. Both forms share one action, which also locks the select
 * and the modal while it runs.
 */
import { useState } from 'react';
import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { useAction } from '../../../shell/kit/useAction';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { listChoice } from '../chooseProviders';
import { ProviderModal } from './ProviderModal';
import { ProviderWays } from './ProviderWays';
import { ServerForm, type ServerKind } from './ServerForm';

interface ConnectDialogProps {
  /** The provider that Tolva has picked to begin with. */
  first: ProviderInstance;
  onClose: () => void;
}

/** Connects whichever AI the user has: every provider in the list, and last a server of their own. */
export function ConnectDialog({ first, onClose }: ConnectDialogProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const action = useAction();
  const isBusy = action.running !== null;
  const [chosenId, setChosenId] = useState(first.instanceId);
  const servers: [id: string, name: string, kind: ServerKind][] = [
    ['server:google', 'Google AI Studio', 'google'],
    ['server:own', t('Свой сервер или другой API'), 'custom'],
  ];
  const server = servers.find(([id]) => id === chosenId);
  // Falls back to the first provider when the id belongs to a server or is no longer in the store,
  // so there is an instance to show either way.
  const instance = instances.find(({ instanceId }) => instanceId === chosenId) ?? first;
  // For a provider the tuple has only two items, so kind is undefined, and that selects
  // ProviderWays below.
  const [, name, kind] = server ?? ['', instance.displayName];
  return (
    <ProviderModal eyebrow={t('ИИ и модели')} title={name} isBusy={isBusy} onClose={onClose}>
      <SelectField
        label={t('iux.provider')}
        hint={t('Здесь можно выбрать другой сервис или свой сервер.')}
        value={chosenId}
        options={[
          ...listChoice(instances, instance).map(
            (one) => [one.instanceId, one.displayName] as const,
          ),
          ...servers.map(([id, text]) => [id, text] as const),
        ]}
        disabled={isBusy}
        onChange={(id) => {
          // The error belongs to the previous choice. Typed values go too, because the key on each
          // form remounts it.
          action.clear();
          setChosenId(id);
        }}
      />
      {kind ? (
        <ServerForm key={kind} chosen={kind} action={action} onClose={onClose} />
      ) : (
        <ProviderWays key={chosenId} instance={instance} action={action} onClose={onClose} />
      )}
    </ProviderModal>
  );
}
