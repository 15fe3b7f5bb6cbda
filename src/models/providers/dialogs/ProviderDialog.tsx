import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { SelectField } from '../../../shell/kit/SelectField';
import { useAction } from '../../../shell/kit/useAction';
import { ProviderModal } from './ProviderModal';
import { ProviderWays } from './ProviderWays';

interface ProviderDialogProps {
  instance: ProviderInstance;
  /** Where Tolva has picked the provider: all that could be connected instead. */
  choice?: ProviderInstance[] | undefined;
  onChoose?: (instance: ProviderInstance) => void;
  onClose: () => void;
}

/** One provider, and what can be done with it. */
export function ProviderDialog({ instance, choice, onChoose, onClose }: ProviderDialogProps) {
  const { t } = useI18n();
  const action = useAction();
  const isBusy = action.running !== null;
  const { instanceId, displayName } = instance;
  return (
    <ProviderModal eyebrow={t('ИИ и модели')} title={displayName} isBusy={isBusy} onClose={onClose}>
      {choice && (
        <SelectField
          label={t('iux.provider')}
          value={instanceId}
          options={choice.map((one) => [one.instanceId, one.displayName])}
          disabled={isBusy}
          onChange={(id) => {
            action.clear();
            const chosen = choice.find((one) => one.instanceId === id);
            if (chosen) onChoose?.(chosen);
          }}
        />
      )}
      <ProviderWays key={instanceId} instance={instance} action={action} onClose={onClose} />
    </ProviderModal>
  );
}
