import { useRef, useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { type Invitation, normalizeInvitation } from '../../engine/records/invitation';
import { normalizeRedemption, type Redemption } from '../../engine/records/redemption';
import { clearPendingInvite, getPendingInvite } from '../../shell/device/pendingInvites';
import { normalizeInviteInput } from '../../shell/device/sharingLinks';
import { saveShare, toStoredShare } from '../guest/saveShare';
import { addRentedBot } from '../rentedBots';
import type { HistoryScope } from '../shareSettings';
import { type SharingErrorInfo, sharingErrorInfo } from '../sharingErrors';
import { useAccessPolling } from '../useAccessPolling';
import { useCooldown } from '../useCooldown';
import { getInvitedScope, newClaimId, redeemBody, withHistoryScope } from './redeemRequest';
import { waitForRedeemedBotId } from './waitForRedeemedBotId';

export type RedeemStep = 'enter' | 'preview' | 'wait' | 'done';

/** Whether the error means that this code can never be redeemed. */
const isUnusable = ({ action }: SharingErrorInfo) =>
  action !== null && ['highlight', 'try_other', 'request_new', 'close'].includes(action);

const noInvitation = normalizeInvitation({});
const noRedemption = normalizeRedemption({});

/**
 * Controls the steps from an invite code to the shared bot. The user sees the invitation first
 * and then accepts it.
 */
export function useRedeem(initialCode: string, onRedeemed: (botId: string | null) => void) {
  const [step, setStep] = useState<RedeemStep>('enter');
  const [input, setInput] = useState(initialCode);
  const [invitation, setInvitation] = useState<Invitation>(noInvitation);
  const [scope, setScope] = useState<HistoryScope>('profile_only');
  const [redemption, setRedemption] = useState<Redemption>(noRedemption);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<SharingErrorInfo | null>(null);
  const [isCooling, startCooldown] = useCooldown();
  const claimId = useRef('');
  const code = useRef('');
  /** The request that is running. Responses to all others are ignored. */
  const currentCall = useRef<object | null>(null);

  async function run(request: () => Promise<() => void>): Promise<void> {
    if (currentCall.current) return;
    const ownCall = {};
    currentCall.current = ownCall;
    setIsBusy(true);
    setError(null);
    try {
      const apply = await request();
      if (currentCall.current === ownCall) apply();
    } catch (failure) {
      if (currentCall.current !== ownCall) return;
      const info = sharingErrorInfo(failure);
      if (info.action === 'cooldown') startCooldown();
      // Removes the invite, which would otherwise open again with each page load.
      if (isUnusable(info) && getPendingInvite()?.token === code.current) clearPendingInvite('bot');
      setError(info);
    } finally {
      if (currentCall.current === ownCall) {
        currentCall.current = null;
        setIsBusy(false);
      }
    }
  }

  const loadInvitation = (text = input) => {
    const wanted = normalizeInviteInput(text);
    if (!wanted) return setError(sharingErrorInfo('ERR_INVALID_CODE'));
    return run(async () => {
      code.current = wanted;
      const answer = await SharingApi.preview(wanted);
      return () => {
        claimId.current ||= newClaimId();
        setInvitation(answer);
        const defaultScope = answer.needsTelegram ? 'profile_only' : 'fresh_only';
        setScope(getInvitedScope(answer) ?? defaultScope);
        setStep('preview');
      };
    });
  };

  // The owner may end the pause while this message is shown.
  useAccessPolling(
    error?.action === 'paused' ? error.code : null,
    () => SharingApi.preview(code.current),
    () => loadInvitation(code.current),
  );

  const chosenScope = invitation.needsTelegram ? scope : null;
  const chosenInvitation = withHistoryScope(invitation, chosenScope);

  const redeem = () =>
    run(async () => {
      const answer = await SharingApi.redeem(
        redeemBody(code.current, claimId.current, chosenScope),
      );
      // Stored even if the sheet was closed meanwhile, because the engine has already accepted
      // the code.
      const { botId, isWaiting } = answer;
      if (botId) {
        addRentedBot(botId);
        saveShare(botId, toStoredShare(answer, chosenInvitation));
      } else if (!isWaiting) {
        void waitForRedeemedBotId(answer, chosenInvitation).then(
          (found) => found && onRedeemed(found),
        );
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
    /** The invitation with the history scope that the guest has selected. */
    chosenInvitation,
    scope,
    redemption,
    isBusy,
    error,
    isCooling,
    setScope,
    loadInvitation,
    redeem,
    changeInput(text: string) {
      setInput(text);
      setError(null);
    },
    /** Returns to an empty code field and ignores the response of a running request. */
    reset() {
      if (currentCall.current && step === 'preview') return;
      currentCall.current = null;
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
