/*
 * Ties the private bots to the sign-in state, the catalogue store and the page event `tolva:r20c`.
 * A change of phase or account resets or reloads the catalogue, and its `available` flag is
 * mirrored on the root element. The event stores a request stamped with the current catalogue
 * generation, and the dialog is shown only while that stamp still matches. After an activation,
 * `openActivated` opens the room or the bot, shows a toast and closes the dialog.
 */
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
import { openBotWhenReady } from '../openBotWhenReady';
import { openRoom } from '../rooms/roomsStore';
import { ActivateCodeModal } from './ActivateCodeModal';
import { safeRedirectPath } from './accessCode';
import { activatedBotId, type CodeActivation } from './activateCode';
import { botCatalog, useBotCatalog } from './botCatalog';
import { catalogGeneration, loadBotCatalog, resetBotCatalog } from './loadBotCatalog';
import '../SharingToastHost.css';

const TOAST_MS = 3200;

interface ActivationRequest {
  code: string | undefined;
  catalogBotId: string | undefined;
  /**
   * The catalogue generation when the event arrived. Any later reset makes the request stale.
   */
  generation: number;
}

/**
 * Reloads the catalogue of private bots when the account changes, and opens the dialog that
 * activates them.
 */
export function PrivateBotsHost() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const phase = useStore(engine, (state) => state.authPhase);
  const accountId = useStore(engine, (state) => state.cloudSession?.accountId ?? null);
  const { available } = useBotCatalog();
  const [request, setRequest] = useState<ActivationRequest | null>(null);
  const [toast, showToast] = useTransientValue<string>(TOAST_MS);
  // The last account id that was not null while connected. A change from "a" to null to "b"
  // therefore still counts as a change of account.
  const lastAccount = useRef<string | null>(null);

  useEffect(() => {
    if (phase === 'pairing' || phase === 'cloud_cabinet') {
      lastAccount.current = null;
      resetBotCatalog();
    }
    if (phase !== 'connected') return;
    // The reset must come before the load below: it raises the generation, so the load does not
    // join a request of the previous account.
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
        // Reads the store directly, because this listener is registered once and would otherwise
        // keep the value of `available` from the first render.
        if (view !== 'activate' || !botCatalog.get().available) return;
        setRequest({
          code: nonEmptyText(code) ?? undefined,
          catalogBotId: nonEmptyText(catalogBotId) ?? undefined,
          generation: catalogGeneration(),
        });
      }),
    [],
  );

  const openActivated = async (activation: CodeActivation, catalogBotId: string | undefined) => {
    // Taken before the first await, to notice a reset that happens while the catalogue loads.
    const generation = catalogGeneration();
    const bot = botCatalog.get().items.find((one) => one.catalogBotId === catalogBotId) ?? null;
    const invite = getPendingInvite();
    if (invite && request?.code === pendingInviteCode(invite)) clearPendingInvite(invite.kind);
    if (activation.roomId) {
      setRequest(null);
      showToast(t('r20c.activated', { name: 'Tolva' }));
      openRoom(activation.roomId);
      return;
    }
    const { items } = await loadBotCatalog();
    // After a reset, `botId` is false: the dialog closes, but no bot is opened and neither a toast
    // nor a redirect follows.
    const isSameAccount = generation === catalogGeneration();
    const botId = isSameAccount && activatedBotId(activation, bot, items);
    // Keeps the dialog open until the new bot is shown. Otherwise the user could type into the
    // chat of the previous bot.
    if (botId) await openBotWhenReady(engine, botId);
    setRequest(null);
    if (!isSameAccount) return;
    showToast(t('r20c.activated', { name: bot?.title ?? 'Tolva' }));
    // The redirect is only the fallback for an activation whose bot is not in the reloaded
    // catalogue. It is skipped if the page already has that path.
    if (botId) return;
    const path = safeRedirectPath(activation.redirectPath);
    if (path && path !== window.location.pathname) window.location.assign(path);
  };

  // Closes the dialog if another account has signed in.
  const isOpen = request?.generation === catalogGeneration();
  return (
    <>
      {request && isOpen && (
        <ActivateCodeModal
          key={request.catalogBotId ?? 'code'}
          catalogBotId={request.catalogBotId}
          initialCode={request.code}
          onClose={() => setRequest(null)}
          onActivated={openActivated}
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
