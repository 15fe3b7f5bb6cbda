import { Unplug } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { wantProvider } from '../../models/providers/wantedProvider';
import { Button } from '../../shell/kit/Button';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import type { MissingModel } from '../readiness/types';
import { Banner } from './Banner';
import { openModelSheet } from './modelDialog';
import { useLasting } from './useLasting';

/** Names the model that cannot answer. The choice stays, so that the bot goes on with it later. */
export function MissingModelBanner({ missing: { name, account } }: { missing: MissingModel }) {
  const { t } = useI18n();
  const chat = useChat();
  const { onConnectAI } = useWorkspace().callbacks;
  // Whoever has just come back, or gets another model at once, needs no word.
  if (!useLasting(true, 600)) return null;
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
              wantProvider(account?.instanceId);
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
