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
import { openWhenThere } from '../openWhenThere';
import { PendingInviteBanner } from '../PendingInviteBanner';
import { RedeemCodeSheet } from '../redeem/RedeemCodeSheet';
import { useRoomInvite } from '../rooms/useRoomInvite';
import { SharingToastHost, showSharingToast } from '../SharingToastHost';
import { takeListingAfterLogin } from '../showcase/afterLogin';
import { claimDemos } from '../showcase/demoClaims';
import { followLeases } from './followLeases';
import './SharingLayerHost.css';

/** The views that are screens of their own. */
const screens = {
  share: 'ShareBotSheet',
  access: 'AccessConsole',
  explore: 'ExploreBots',
  bot: 'ExploreBots',
} as const;

/** The way back to the invitation that was opened before. */
function findInvite(): SharingViewRequest | null {
  const invite = getPendingInvite();
  return invite?.kind === 'bot' ? { view: 'code', code: invite.token } : null;
}

/** Opens the views of sharing, and goes on with an invitation that came before the sign-in. */
export function SharingLayerHost() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const invite = usePendingInvite();
  const [request, setRequest] = useState<SharingViewRequest | null>(null);
  const hasContinued = useRef(false);
  const roomInvite = useRoomInvite();

  useEffect(
    () =>
      onPageEvent('tolva:r19', (detail) => {
        const wanted = asRecord(detail) as Partial<SharingViewRequest>;
        const { view } = wanted;
        if (view === 'code' || (view && view in screens)) setRequest({ ...wanted, view });
      }),
    [],
  );
  useEffect(() => (isConnected ? followLeases(engine) : undefined), [engine, isConnected]);

  useEffect(() => {
    if (!isConnected || hasContinued.current) return;
    hasContinued.current = true;
    const listing = takeListingAfterLogin();
    claimDemos(engine).catch(() => {});
    const goesOn = listing !== null && !getPendingInvite();
    setRequest(goesOn ? { view: 'bot', slug: listing } : findInvite());
  }, [engine, isConnected]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, after the sign-in
  useEffect(() => {
    if (isConnected) void roomInvite.enter();
  }, [isConnected]);

  const close = () => {
    setRequest(null);
    notifyPendingInvite();
  };
  const openBot = async (botId: string | null) => {
    if (!botId) await engine.refreshBots().catch(() => {});
    else if (!(await openWhenThere(engine, botId))) showSharingToast(t('r20e.bot_soon'));
  };
  const takeBot = () => {
    clearPendingInvite('bot');
    void engine.refreshBots().catch(() => {});
  };

  return (
    <>
      {request?.view === 'code' && (
        <RedeemCodeSheet
          key={request.code}
          initialCode={request.code}
          onClose={close}
          onOpenBot={openBot}
          onRedeemed={takeBot}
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
              invite.kind === 'room' ? void roomInvite.enter() : setRequest(findInvite)
            }
          />
        </div>
      )}
      <SharingToastHost />
    </>
  );
}
