import { asSentText } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SharedContentsList } from '../guest/SharedContentsList';
import { localizeInvite } from '../inviteTexts';
import { isLimitShown, normalizeLimit } from '../limits';
import { stripLimitWords } from '../limitTexts';
import { presetById } from '../presets';
import { SharingAvatar } from '../SharingAvatar';
import { summarizeShareContents } from '../shareContents';
import { GuestScopeSummary } from './GuestScopeSummary';
import { guestScopeLines } from './guestScopes';
import { InviteLimitCard } from './InviteLimitCard';
import { RedeemError } from './RedeemError';
import { TelegramHistory } from './TelegramHistory';
import type { Redeem } from './useRedeem';

/** What the invitation gives, who pays for it, how much, and what the bot may do. */
export function InvitePreview({ redeem, onClose }: { redeem: Redeem; onClose: () => void }) {
  const { t } = useI18n();
  const { preview, isBusy, isCooling } = redeem;
  const { botName, inviter, lines, cta } = localizeInvite(preview);
  const payer = asSentText(preview.sponsor_display_name).trim() || inviter || '';
  const hasLimit = isLimitShown(normalizeLimit(preview));
  // The second line tells of the computer, which has a list of its own where there is much to say.
  const shown = guestScopeLines(preview).length > 0 ? 1 : 2;
  const rights = lines.slice(0, shown).map((line) => (hasLimit ? stripLimitWords(line) : line));
  const isForTelegram = preview.requires_telegram_confirm === true;
  const badge = presetById(preview.trust_tier)?.badge;
  return (
    <>
      <article className="redeem__card" data-r19-invite-preview="">
        <header>
          <SharingAvatar name={botName} src={asSentText(preview.avatar)} size={52} />
          <div>
            <h2>{botName}</h2>
            {inviter && <p>{t('iux.invited_by', { value0: inviter })}</p>}
          </div>
          {badge && <Pill>{t(badge)}</Pill>}
        </header>
        {rights.filter(Boolean).map((line) => (
          <p key={line}>{line}</p>
        ))}
        <SharedContentsList what={summarizeShareContents(preview, payer)} place="invite" />
        <InviteLimitCard sources={[preview]} place="invite" />
        <GuestScopeSummary preview={preview} />
      </article>
      {isForTelegram && <TelegramHistory redeem={redeem} />}
      <RedeemError redeem={redeem} onRetry={redeem.redeem} onClose={onClose} />
      <Button
        variant="primary"
        data-r19-redeem=""
        data-r18-autofocus=""
        disabled={isBusy || isCooling}
        onClick={redeem.redeem}
      >
        {isBusy
          ? t('Подключаем…')
          : isForTelegram
            ? t('Продолжить в вебе')
            : (cta ?? t('Добавить бота'))}
      </Button>
    </>
  );
}
