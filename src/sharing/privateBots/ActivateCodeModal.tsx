import { useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { clearPendingInvite, getPendingInvite } from '../../shell/device/pendingInvites';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { ActivateCodeForm } from './ActivateCodeForm';
import type { CodeActivation } from './activateCode';
import { useBotCatalog } from './botCatalog';
import { CodePendingConfirm } from './CodePendingConfirm';
import { loadBotCatalog } from './loadBotCatalog';
import '../redeem/RedeemCodeSheet.css';

interface ActivateCodeModalProps {
  catalogBotId?: string | undefined;
  initialCode?: string | undefined;
  onClose: () => void;
  onActivated: (activation: CodeActivation, catalogBotId: string | undefined) => Promise<void>;
}

/**
 * Removes the pending invite if its code was refused, so that the next page load does not try it
 * again.
 */
function clearRefusedInvite(code: string): void {
  const invite = getPendingInvite();
  if (invite && pendingInviteCode(invite) === code) clearPendingInvite(invite.kind);
}

/** Activates a private bot by its code. Some bots then have to be confirmed in Telegram. */
export function ActivateCodeModal(props: ActivateCodeModalProps) {
  const { catalogBotId, initialCode = '', onClose, onActivated } = props;
  const { t } = useI18n();
  const bot = useBotCatalog().items.find((one) => one.catalogBotId === catalogBotId) ?? null;
  const [pending, setPending] = useState<CodeActivation | null>(null);
  const [wasPending] = useState(bot?.status === 'pending_confirm');
  const isPending = pending !== null || wasPending;
  const name = bot ? t('r20c.title_bot', { name: bot.title }) : t('r20c.title');
  const title = isPending ? t('r20c.pending_title') : name;

  const handleActivation = async (activation: CodeActivation) => {
    if (activation.status === 'active') return onActivated(activation, catalogBotId);
    setPending(activation);
    void loadBotCatalog();
  };
  return (
    <SheetLayer
      label={title}
      className="r18-layer--filled"
      testId="r20c-activate"
      onClose={onClose}
    >
      <SheetTopBar title={title} onClose={onClose} />
      <div className="redeem" data-r20c-modal="" data-r20c-step={isPending ? 'pending' : 'enter'}>
        {isPending ? (
          <CodePendingConfirm bot={bot} pending={pending} onActive={handleActivation} />
        ) : (
          <ActivateCodeForm
            bot={bot}
            initialCode={initialCode}
            onActivated={handleActivation}
            onInvitation={(code) => {
              onClose();
              emitPageEvent('tolva:r19', { view: 'code', code });
            }}
            onRefused={clearRefusedInvite}
          />
        )}
      </div>
    </SheetLayer>
  );
}
