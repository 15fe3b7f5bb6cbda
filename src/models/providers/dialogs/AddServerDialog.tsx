import { useI18n } from '../../../i18n/I18nProvider';
import { useAction } from '../../../shell/kit/useAction';
import { ProviderModal } from './ProviderModal';
import { ServerForm } from './ServerForm';

export function AddServerDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const action = useAction();
  return (
    <ProviderModal
      eyebrow={t('Ваши серверы моделей')}
      title={t('Добавить адрес')}
      isBusy={action.running !== null}
      onClose={onClose}
    >
      <ServerForm action={action} onClose={onClose} />
    </ProviderModal>
  );
}
