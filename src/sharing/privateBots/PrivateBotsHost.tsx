import { Check } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord, nonEmptyText } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { clearPendingInvite, getPendingInvite } from '../../shell/device/pendingInvites';
import { useStore } from '../../shell/kit/useStore';
import { useTransientValue } from '../../shell/kit/useTransientValue';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { openWhenThere } from '../openWhenThere';
import { openRoom } from '../rooms/roomsStore';
import { ActivateCodeModal } from './ActivateCodeModal';
import { safeRedirectPath } from './accessCode';
import { activatedBotId, type CodeActivation } from './activateCode';
import { botCatalog, useBotCatalog } from './catalog';
import { catalogGeneration, loadBotCatalog, resetBotCatalog } from './loadCatalog';
import '../SharingToastHost.css';

const TOAST_MS = 3200;

interface Asked {
  code: string | undefined;
  catalogBotId: string | undefined;
  generation: number;
}

/** Keeps the catalogue of private bots in step with the account, and opens them by their codes. */
export function PrivateBotsHost() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const phase = useStore(engine, (state) => state.authPhase);
  const accountId = useStore(engine, (state) => state.cloudSession?.accountId ?? null);
  const { available } = useBotCatalog();
  const [asked, setAsked] = useState<Asked | null>(null);
  const [toast, showToast] = useTransientValue<string>(TOAST_MS);
  const lastAccount = useRef<string | null>(null);

  useEffect(() => {
    if (phase === 'pairing' || phase === 'cloud_cabinet') {
      lastAccount.current = null;
      resetBotCatalog();
    }
    if (phase !== 'connected') return;
    if (accountId && lastAccount.current && lastAccount.current !== accountId) resetBotCatalog();
    lastAccount.current = accountId ?? lastAccount.current;
    void loadBotCatalog();
  }, [phase, accountId]);

  useEffect(() => {
    document.documentElement.dataset.r20cGate = available ? 'on' : 'off';
  }, [available]);

  useEffect(
    () =>
      onPageEvent('tolva:r20c', (detail) => {
        const { view, code, catalogBotId } = asRecord(detail);
        if (view !== 'activate' || !botCatalog.get().available) return;
        setAsked({
          code: nonEmptyText(code) ?? undefined,
          catalogBotId: nonEmptyText(catalogBotId) ?? undefined,
          generation: catalogGeneration(),
        });
      }),
    [],
  );

  const goTo = async (activation: CodeActivation, catalogBotId: string | undefined) => {
    const generation = catalogGeneration();
    const bot = botCatalog.get().items.find((one) => one.catalogBotId === catalogBotId) ?? null;
    const invite = getPendingInvite();
    if (invite && asked?.code === pendingInviteCode(invite)) clearPendingInvite(invite.kind);
    if (activation.roomId) {
      setAsked(null);
      showToast(t('r20c.activated', { name: 'Tolva' }));
      openRoom(activation.roomId);
      return;
    }
    const { items } = await loadBotCatalog();
    const isSame = generation === catalogGeneration();
    const botId = isSame && activatedBotId(activation, bot, items);
    // Until then the chat behind the window is another bot's, and what is typed would land there.
    if (botId) await openWhenThere(engine, botId);
    setAsked(null);
    if (!isSame) return;
    showToast(t('r20c.activated', { name: bot?.title ?? 'Tolva' }));
    if (botId) return;
    const path = safeRedirectPath(activation.redirectPath);
    if (path && path !== window.location.pathname) window.location.assign(path);
  };

  // Another account has signed in meanwhile.
  const isOpen = asked?.generation === catalogGeneration();
  return (
    <>
      {asked && isOpen && (
        <ActivateCodeModal
          key={asked.catalogBotId ?? 'code'}
          catalogBotId={asked.catalogBotId}
          initialCode={asked.code}
          onClose={() => setAsked(null)}
          onActivated={goTo}
        />
      )}
      <div role="status">
        {toast && (
          <div className="r19-toast" data-r20c-toast="">
            <Check size={16} aria-hidden="true" /> {toast}
          </div>
        )}
      </div>
    </>
  );
}
