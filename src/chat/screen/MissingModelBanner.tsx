import { Unplug } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { requestProviderDialog } from '../../models/providers/requestedProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import type { MissingModel } from '../readiness/types';
import { Banner } from './Banner';
import { openModelSheet } from './openModelDialog';
import { useDelayedTrue } from './useDelayedTrue';

/**
 * Shown if the selected model cannot answer. The selection is kept, so that the bot uses the
 * model again when it is back.
 */
export function MissingModelBanner({ missing: { name, account } }: { missing: MissingModel }) {
  const { t } = useI18n();
  const chat = useChat();
  const { onConnectAI } = useWorkspace().callbacks;
  // Waits a moment, because the model may come back or be replaced automatically.
  if (!useDelayedTrue(true, 600)) return null;
  const reason = account?.reason ?? t('Подключите её снова или выберите другую.');
  return (
    <Banner
      className="missing-model"
      icon={<Unplug aria-hidden="true" />}
      actions={
        <>
          <Button
            size="sm"
            onClick={() => {
              requestProviderDialog(account?.instanceId);
              onConnectAI();
            }}
          >
            {t('Переподключить')}
          </Button>
          <Button variant="ghost" size="sm" onClick={() => openModelSheet(chat, 'model')}>
            {t('quota88p1.pick')}
          </Button>
        </>
      }
    >
      <strong>{t('Модель «{value0}» сейчас недоступна', { value0: name })}</strong>
      <span>{account ? `${account.name}: ${reason}` : reason}</span>
    </Banner>
  );
}
