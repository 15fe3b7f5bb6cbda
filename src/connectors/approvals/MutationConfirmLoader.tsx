import { useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { createConfirmation } from './createConfirmation';
import { MutationConfirmCard } from './MutationConfirmCard';

interface MutationConfirmLoaderProps {
  intentId: string;
  now?: () => number;
}

/**
 * Loads an action that a bot wants to run, and polls its status until it has finished. Render it
 * with a new `key` for another `intentId`.
 */
export function MutationConfirmLoader({ intentId, now }: MutationConfirmLoaderProps) {
  const { t } = useI18n();
  const [confirmation] = useState(() => createConfirmation(intentId, now));
  const { intent, loadError, actionError, busy, awaitingChat, deadline, nowTick } = useStore(
    confirmation,
    (state) => state,
  );
  useEffect(() => confirmation.open(), [confirmation]);

  if (intent) {
    const isPending = intent.status === 'pending_approval';
    return (
      <MutationConfirmCard
        intent={intent}
        remainingMs={isPending ? Math.max(0, deadline - nowTick) : 0}
        busy={busy}
        error={actionError}
        awaitingChat={awaitingChat}
        onApprove={() => confirmation.decide('approve')}
        onDeny={() => confirmation.decide('deny')}
      />
    );
  }
  if (!loadError) {
    return (
      <p className="c9card558__empty" role="status" data-c9-loading="">
        <Spinner />
        {t('Загружаем действие…')}
      </p>
    );
  }
  return (
    <div className="c9card558__empty" role="alert" data-c9-load-error={loadError.kind}>
      <p>{t(loadError.message)}</p>
      {loadError.kind === 'network' && (
        <Button size="sm" data-c9-retry="" onClick={() => confirmation.reload()}>
          {t('Повторить')}
        </Button>
      )}
    </div>
  );
}
