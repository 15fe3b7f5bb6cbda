import { useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { type Invitation, normalizeInvitation } from '../../engine/records/invitation';
import { normalizeRedemption, type Redemption } from '../../engine/records/redemption';
import { clearPendingInvite, getPendingInvite } from '../../shell/device/pendingInvites';
import { normalizeInviteInput } from '../../shell/device/sharingLinks';
import { keepShare, readRedemption } from '../guest/keepShare';
import { addRentedBot } from '../rentedBots';
import type { HistoryScope } from '../shareSettings';
import { type SharingErrorInfo, sharingErrorInfo } from '../sharingErrors';
import { useCooldown } from '../useCooldown';
import { useReturn } from '../useReturn';
import { waitForRedeemedBotId } from './findRedeemedBot';
import { invitedScope, newClaimId, redeemBody, withHistoryScope } from './redeemRules';

export type RedeemStep = 'enter' | 'preview' | 'wait' | 'done';

/** Nobody will ever get in by this code. */
const isDead = ({ action }: SharingErrorInfo) =>
  action !== null && ['highlight', 'try_other', 'request_new', 'close'].includes(action);

const noInvitation = normalizeInvitation({});
const noRedemption = normalizeRedemption({});

/** The way from a code to a bot: look at the invitation first, then take it. */
export function useRedeem(initialCode: string, onRedeemed: (botId: string | null) => void) {
  const [step, setStep] = useState<RedeemStep>('enter');
  const [input, setInput] = useState(initialCode);
  const [invitation, setInvitation] = useState<Invitation>(noInvitation);
  const [scope, setScope] = useState<HistoryScope>('profile_only');
  const [redemption, setRedemption] = useState<Redemption>(noRedemption);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<SharingErrorInfo | null>(null);
  const [isCooling, cool] = useCooldown();
  const claimId = useRef('');
  const code = useRef('');
  /** The call that is under way; an answer to any other comes too late. */
  const call = useRef<object | null>(null);

  async function run(ask: () => Promise<() => void>): Promise<void> {
    if (call.current) return;
    const own = {};
    call.current = own;
    setIsBusy(true);
    setError(null);
    try {
      const take = await ask();
      if (call.current === own) take();
    } catch (failure) {
      if (call.current !== own) return;
      const info = sharingErrorInfo(failure);
      if (info.action === 'cooldown') cool();
      // It would come back with each new page.
      if (isDead(info) && getPendingInvite()?.token === code.current) clearPendingInvite('bot');
      setError(info);
    } finally {
      if (call.current === own) {
        call.current = null;
        setIsBusy(false);
      }
    }
  }

  const look = (text = input) => {
    const wanted = normalizeInviteInput(text);
    if (!wanted) return setError(sharingErrorInfo('ERR_INVALID_CODE'));
    return run(async () => {
      code.current = wanted;
      const answer = await SharingApi.preview(wanted);
      return () => {
        claimId.current ||= newClaimId();
        setInvitation(answer);
        const usual = answer.needsTelegram ? 'profile_only' : 'fresh_only';
        setScope(invitedScope(answer) ?? usual);
        setStep('preview');
      };
    });
  };

  // The owner goes on with it while the guest still reads that it is paused.
  useReturn(
    error?.action === 'paused' ? error.code : null,
    () => SharingApi.preview(code.current),
    () => look(code.current),
  );

  const chosenScope = invitation.needsTelegram ? scope : null;
  const chosen = withHistoryScope(invitation, chosenScope);

  const redeem = () =>
    run(async () => {
      const answer = await SharingApi.redeem(
        redeemBody(code.current, claimId.current, chosenScope),
      );
      // Kept even if the sheet has been closed meanwhile: the engine has taken the code.
      const { botId, isWaiting } = answer;
      if (botId) {
        addRentedBot(botId);
        keepShare(botId, readRedemption(answer, chosen));
      } else if (!isWaiting) {
        void waitForRedeemedBotId(answer, chosen).then((found) => found && onRedeemed(found));
      }
      onRedeemed(isWaiting ? null : botId);
      return () => {
        setRedemption(answer);
        setStep(isWaiting ? 'wait' : 'done');
      };
    });

  return {
    step,
    input,
    invitation,
    /** The invitation with the history that the guest has chosen. */
    chosen,
    scope,
    redemption,
    isBusy,
    error,
    isCooling,
    setScope,
    look,
    redeem,
    type(text: string) {
      setInput(text);
      setError(null);
    },
    /** Back to an empty field; an answer that is still under way is dropped. */
    startAnew() {
      if (call.current && step === 'preview') return;
      call.current = null;
      claimId.current = '';
      setIsBusy(false);
      setError(null);
      setInvitation(noInvitation);
      setInput('');
      setStep('enter');
    },
    confirm(botId: string | null) {
      setStep('done');
      onRedeemed(botId ?? redemption.botId);
    },
  };
}

export type Redeem = ReturnType<typeof useRedeem>;
