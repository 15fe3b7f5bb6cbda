import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useConfirmation } from '../useConfirmation';
import type { CodeActivation } from './activateCode';
import { type CatalogBot, isActiveStatus } from './botCatalog';
import { catalogGeneration, loadBotCatalog } from './loadBotCatalog';

interface CodePendingConfirmProps {
  bot: CatalogBot | null;
  pending: CodeActivation | null;
  onActive: (activation: CodeActivation) => void;
}

/** Waits until the user has confirmed the activation in Telegram. */
export function CodePendingConfirm({ bot, pending, onActive }: CodePendingConfirmProps) {
  const { t } = useI18n();
  const [generation] = useState(catalogGeneration);
  const isSame = (item: CatalogBot) =>
    item.catalogBotId === bot?.catalogBotId ||
    (item.grantId !== null && item.grantId === pending?.grantId) ||
    (item.botId !== null && item.botId === pending?.botId);
  const { isSlow, isChecking, checkNow } = useConfirmation(async () => {
    const { items } = await loadBotCatalog();
    if (generation !== catalogGeneration()) return true;
    const found = items.find((item) => isSame(item) && isActiveStatus(item.status));
    if (!found) return false;
    onActive({
      status: 'active',
      provider: pending?.provider || found.provider,
      botId: found.botId ?? pending?.botId ?? null,
      grantId: found.grantId ?? pending?.grantId ?? null,
      roomId: pending?.roomId ?? null,
      redirectPath: pending?.redirectPath ?? null,
    });
    return true;
  });
  return (
    <div className="redeem__wait" data-r20c-pending="">
      {!isSlow && <Spinner />}
      <p>{t('r20c.pending_lead')}</p>
      <p role="status">{t(isSlow ? 'r20c.pending_slow' : 'r20c.pending_wait')}</p>
      <Button data-r20c-check="" disabled={isChecking} onClick={checkNow}>
        {t('r20c.check')}
      </Button>
      <a href="https://t.me/tolvaagent" target="_blank" rel="noreferrer" data-r20c-open-telegram="">
        {t('r20c.open_telegram')}
      </a>
    </div>
  );
}
