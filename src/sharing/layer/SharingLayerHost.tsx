/*
 * Holds one request that decides which sharing dialog is open. Page events, a listing or bot
 * invite remembered from before the sign-in, and the invite banner all set it. Closing a dialog
 * clears it, and only then can the banner for a pending invite show. Once the engine is connected,
 * the component also starts the lease sync, claims demos and tries to enter a pending room.
 */
import { useEffect, useRef, useState } from 'react';
import { onPageEvent, type SharingViewRequest } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import {
  clearPendingInvite,
  getPendingInvite,
  notifyPendingInvite,
  usePendingInvite,
} from '../../shell/device/pendingInvites';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { openBotWhenReady } from '../openBotWhenReady';
import { PendingInviteBanner } from '../PendingInviteBanner';
import { RedeemCodeSheet } from '../redeem/RedeemCodeSheet';
import { useRoomInvite } from '../rooms/useRoomInvite';
import { SharingToastHost, showSharingToast } from '../SharingToastHost';
import { consumeListingAfterLogin } from '../showcase/afterLogin';
import { claimDemos } from '../showcase/demoClaims';
import { syncLeases } from './syncLeases';
import './SharingLayerHost.css';

/** The screens that load on demand, by the view that requests them. */
const screens = {
  share: 'ShareBotSheet',
  access: 'AccessConsole',
  explore: 'ExploreBots',
  bot: 'ExploreBots',
} as const;

/** Returns the view that opens the pending bot invite. */
function getPendingBotInvite(): SharingViewRequest | null {
  const invite = getPendingInvite();
  return invite?.kind === 'bot' ? { view: 'code', code: invite.token } : null;
}

/** Opens the sharing dialogs, and continues with an invite that was opened before the sign-in. */
export function SharingLayerHost() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const invite = usePendingInvite();
  const [request, setRequest] = useState<SharingViewRequest | null>(null);
  // A ref that stays set, so a later reconnect does not open the remembered listing or invite a
  // second time.
  const hasContinued = useRef(false);
  const roomInvite = useRoomInvite();

  useEffect(
    () =>
      onPageEvent('tolva:r19', (detail) => {
        const newRequest = asRecord(detail) as Partial<SharingViewRequest>;
        const { view } = newRequest;
        // "code" is tested apart because it is not a key of `screens`. A detail without a view
        // leaves the open dialog unchanged.
        if (view === 'code' || (view && view in screens)) setRequest({ ...newRequest, view });
      }),
    [],
  );
  // Returning the stop function ends the sync when the connection is lost, the engine changes or
  // the component unmounts.
  useEffect(() => (isConnected ? syncLeases(engine) : undefined), [engine, isConnected]);

  useEffect(() => {
    if (!isConnected || hasContinued.current) return;
    hasContinued.current = true;
    const listing = consumeListingAfterLogin();
    claimDemos(engine).catch(() => {});
    // Any pending invite takes precedence over the listing. With a room invite the request becomes
    // null, and the next effect enters the room.
    const opensListing = listing !== null && !getPendingInvite();
    setRequest(opensListing ? { view: 'bot', slug: listing } : getPendingBotInvite());
  }, [engine, isConnected]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once after each sign-in
  useEffect(() => {
    if (isConnected) void roomInvite.enter();
  }, [isConnected]);

  // Does not clear the pending invite, so a guest who closes the code dialog can continue from the
  // banner.
  const close = () => {
    setRequest(null);
    notifyPendingInvite();
  };
  const openBot = async (botId: string | null) => {
    if (!botId) await engine.refreshBots().catch(() => {});
    else if (!(await openBotWhenReady(engine, botId))) showSharingToast(t('r20e.bot_soon'));
  };
  const handleRedeemed = () => {
    // The invite has served its purpose. If it stayed pending, the banner would offer it again.
    clearPendingInvite('bot');
    void engine.refreshBots().catch(() => {});
  };

  // The three conditions exclude one another, so a dialog and the banner never show together. The
  // key remounts the code sheet when the code changes, so that the new initial code applies. The
  // banner hands `getPendingBotInvite` itself to `setRequest`; React calls it as an updater, so it
  // reads the invite pending at that moment.
  return (
    <>
      {request?.view === 'code' && (
        <RedeemCodeSheet
          key={request.code}
          initialCode={request.code}
          onClose={close}
          onOpenBot={openBot}
          onRedeemed={handleRedeemed}
        />
      )}
      {request && request.view !== 'code' && (
        <Screen
          name={screens[request.view]}
          as="window"
          onClose={close}
          props={{ request, onClose: close }}
        />
      )}
      {isConnected && !request && invite && (
        <div className="invite-banner-place">
          <PendingInviteBanner
            invite={invite}
            busy={roomInvite.isBusy}
            error={roomInvite.error}
            onContinue={() =>
              invite.kind === 'room' ? void roomInvite.enter() : setRequest(getPendingBotInvite)
            }
          />
        </div>
      )}
      <SharingToastHost />
    </>
  );
}
