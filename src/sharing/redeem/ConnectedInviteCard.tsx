/*
 * Shows a bot whose invitation has been redeemed. Its texts, limits and contents are merged from
 * the invitation and the redemption, while the access state from `useBotAccess` selects the status
 * line and the controls. Pausing is displayed before the engine answers and taken back on failure,
 * whereas disconnecting is displayed only after it has succeeded. Both share one action, and
 * opening the bot has its own.
 */
import { Check, Laptop, MessageCircle } from 'lucide-react';
import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Invitation } from '../../engine/records/invitation';
import type { Redemption } from '../../engine/records/redemption';
import { mergeShareTerms } from '../../engine/records/shareTerms';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { Button } from '../../shell/kit/Button';
import { useAction } from '../../shell/kit/useAction';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { localizeExamples } from '../catalogTexts';
import { SharedContentsList } from '../guest/SharedContentsList';
import { computerAccessLabel, inviterName, localizeRightsLine } from '../inviteTexts';
import { isLimitShown, mergeLimits } from '../limits';
import { stripLimitWords } from '../limitTexts';
import { SharingNotice } from '../SharingNotice';
import { summarizeShareContents } from '../shareContents';
import { sharingErrorInfo } from '../sharingErrors';
import { GuestScopeSummary } from './GuestScopeSummary';
import { InviteLimitCard } from './InviteLimitCard';
import { type BotAccess, useBotAccess } from './useBotAccess';

interface ConnectedInviteCardProps {
  redemption: Redemption;
  invitation: Invitation;
  onOpen: () => Promise<void>;
}

/**
 * The user's own pause keeps the text of a connected bot, because the pause button already shows
 * that state. Only a pause by the owner has a message of its own, and it also disables that
 * button.
 */
const accessTexts: Record<BotAccess, string> = {
  open: 'Бот подключён',
  'own pause': 'Бот подключён',
  paused: 'Доступ временно поставлен на паузу владельцем.',
  ended: 'Отключено. История сохранена.',
};

const explain = (failure: unknown) => sharingErrorInfo(failure).text;

/** Shown after a code was redeemed: what the bot can do, and a button that opens it. */
export function ConnectedInviteCard(props: ConnectedInviteCardProps) {
  const { redemption, invitation, onOpen } = props;
  const { t } = useI18n();
  // Pausing and disconnecting share this action, so while one of them runs, `running` disables the
  // buttons of both.
  const { running, run, error } = useAction(explain);
  // A separate action, so that the bot can be opened while a pause request is running.
  const opening = useAction(explain);
  const isOnComputer = useDeviceProfile().capabilities.showComputerSetup;
  const [access, setExpectedAccess] = useBotAccess(redemption.botId);
  const [isConfirming, setIsConfirming] = useState(false);
  const isEnded = access === 'ended';
  const isPaused = access === 'own pause';
  const { grantId, canUseComputer, share } = redemption;
  const { computer } = invitation;
  // The lines are told apart by position: the first is about the chat, the second about the
  // computer. Without any lines the chat gets the default text and `computerLine` is undefined.
  const [chatLine = 'With the bot · Chat', computerLine] = localizeExamples(invitation.lines);
  const limit = mergeLimits(invitation.limit, share.limitSeq85);
  const hasLimit = isLimitShown(limit);
  // If a limit is shown, `InviteLimitCard` states it, so its words are removed from the chat line
  // to avoid saying it twice. Otherwise the line is localised with the cap of the share, if there
  // is one.
  const chat = hasLimit
    ? stripLimitWords(localizeRightsLine(chatLine), t('iux.chat'))
    : localizeRightsLine(chatLine, share.limitSeq85?.cap);
  const terms = mergeShareTerms(invitation.terms, redemption.terms);
  // The sponsor named in the terms comes first, then the name of the inviter. If neither is known,
  // the summary gets an empty string.
  const sponsor = terms.sponsor ?? inviterName(invitation.invitedBy) ?? '';
  const contents = summarizeShareContents(terms, sponsor);

  const updateGrant = async (action: 'pause' | 'resume' | 'revoke') => {
    if (grantId) await SharingApi.grantAction(grantId, action);
  };
  const togglePause = async () => {
    // Shows the expected state at once. `access` still holds the value from the time of the click,
    // so a failed pause goes from "open" to "own pause" and back to "open".
    setExpectedAccess(isPaused ? 'open' : 'own pause');
    if (!(await run('pause', () => updateGrant(isPaused ? 'resume' : 'pause'))))
      setExpectedAccess(access);
  };
  const disconnect = async () => {
    // Revoking cannot be taken back from this card, so the new state waits for success. After a
    // failure the question stays open, the error appears and the user can try again.
    if (!(await run('revoke', () => updateGrant('revoke')))) return;
    // This state hides the buttons for pausing, opening and disconnecting, and leaves the status
    // line and the rights.
    setExpectedAccess('ended');
    setIsConfirming(false);
  };

  return (
    <div className="redeem__done" data-r19-connected="">
      <p className={access === 'paused' ? undefined : 'redeem__success'} role="status">
        {access !== 'paused' && <Check aria-hidden="true" />}
        {t(accessTexts[access])}
      </p>
      <article className="redeem__card" data-r19-rights="">
        <ul className="r19-rights">
          <li data-iux-line="chat">
            <MessageCircle aria-hidden="true" />
            {chat}
          </li>
          {/* What the bot may do on its owner's computer is listed below. */}
          {!computer && (
            <li data-iux-line="computer" data-seq81-what-on={canUseComputer ? '1' : '0'}>
              <Laptop aria-hidden="true" />
              {computerAccessLabel(canUseComputer, computerLine)}
            </li>
          )}
        </ul>
        <SharedContentsList contents={contents} place="connected" />
        <InviteLimitCard limit={limit} place="connected" />
        <GuestScopeSummary computer={computer} />
      </article>
      {!isEnded && (
        <div className="redeem__more">
          {isOnComputer && (
            <Button
              data-r19-connect-mac=""
              onClick={() => emitPageEvent('tolva:open-computer-setup', { autoConnect: false })}
            >
              {t('iux.connect_computer')}
            </Button>
          )}
          {grantId && (
            <Button
              data-r19-pause=""
              aria-pressed={isPaused}
              disabled={running !== null || access === 'paused'}
              onClick={togglePause}
            >
              {t(isPaused ? 'Продолжить' : 'r20a.pause')}
            </Button>
          )}
        </div>
      )}
      {(error ?? opening.error) && (
        <SharingNotice tone="error">{error ?? opening.error}</SharingNotice>
      )}
      {/* Stays enabled right after the step has changed, because an accidental click on it does no harm. */}
      {!isEnded && (
        <Button
          variant="primary"
          data-r19-open-bot=""
          data-r18-autofocus=""
          aria-busy={opening.running !== null}
          onClick={() => opening.run('open', onOpen)}
        >
          {t('Открыть бота')}
        </Button>
      )}
      {!isEnded && invitation.needsTelegram && (
        <DisconnectTelegram
          isConfirming={isConfirming}
          isBusy={running !== null}
          onConfirmingChange={setIsConfirming}
          onDisconnect={disconnect}
        />
      )}
    </div>
  );
}

interface DisconnectTelegramProps {
  /**
   * Held by the parent, because the question must close only after the revocation has succeeded,
   * which this component cannot see.
   */
  isConfirming: boolean;
  isBusy: boolean;
  onConfirmingChange: (isAsking: boolean) => void;
  onDisconnect: () => void;
}

function DisconnectTelegram({
  isConfirming,
  isBusy,
  onConfirmingChange,
  onDisconnect,
}: DisconnectTelegramProps) {
  const { t } = useI18n();
  // Must stay above the early return below, since React needs the same hooks in the same order on
  // every render.
  const isNew = useJustChanged(isConfirming);
  if (!isConfirming) {
    return (
      <Button
        variant="danger"
        size="sm"
        data-r19-disconnect-telegram=""
        onClick={() => onConfirmingChange(true)}
      >
        {t('Отключить от Telegram')}
      </Button>
    );
  }
  // Takes the place of the first button, so nothing is revoked by a single click. The cancel
  // button stays enabled during the revocation, but it only hides the question and does not stop
  // the request.
  return (
    <div data-r19-confirm-revoke="" data-new={isNew}>
      <p>{t('Отключить бота от Telegram? История останется.')}</p>
      <div className="redeem__more">
        <Button variant="danger" disabled={isBusy} onClick={onDisconnect}>
          {t('Отключить')}
        </Button>
        <Button onClick={() => onConfirmingChange(false)}>{t('Отмена')}</Button>
      </div>
    </div>
  );
}
