import type { ProviderInstance } from '../../../engine/records/providerTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { useAction } from '../../../shell/kit/useAction';
import { ProviderConnection } from './ProviderConnection';
import { ProviderModal } from './ProviderModal';

interface ProviderDialogProps {
  instance: ProviderInstance;
  onClose: () => void;
}

/** The dialog that connects, checks or disconnects one provider. */
export function ProviderDialog({ instance, onClose }: ProviderDialogProps) {
  const { t } = useI18n();
  const action = useAction();
  return (
    <ProviderModal
      eyebrow={t('ИИ и модели')}
      title={instance.displayName}
      isBusy={action.running !== null}
      onClose={onClose}
    >
      <ProviderConnection instance={instance} action={action} onClose={onClose} />
    </ProviderModal>
  );
}
