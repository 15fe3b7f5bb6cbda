/*
 * Renders the preview step between checking a code and claiming the bot. The invitation in redeem
 * supplies the texts, limit and computer access, while the history choice writes back to the same
 * redeem object. The main button and the retry in the error notice both call redeem.redeem, so a
 * repeated claim takes the same path as the first.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SharedContentsList } from '../guest/SharedContentsList';
import { localizeInvite } from '../inviteTexts';
import { isLimitShown } from '../limits';
import { stripLimitWords } from '../limitTexts';
import { SharingAvatar } from '../SharingAvatar';
import { summarizeShareContents } from '../shareContents';
import { presetById, telegramHistoryScopeLabels } from '../sharePresets';
import { GuestScopeSummary } from './GuestScopeSummary';
import { InviteLimitCard } from './InviteLimitCard';
import { RedeemError } from './RedeemError';
import { telegramScopes } from './redeemRequest';
import type { Redeem } from './useRedeem';

/** Shows what the invitation includes, who pays for it, the limit, and what the bot can do. */
export function InvitePreview({ redeem, onClose }: { redeem: Redeem; onClose: () => void }) {
  const { t } = useI18n();
  const { invitation, isBusy, isCooling } = redeem;
  const { terms, limit, computer, needsTelegram } = invitation;
  const { botName, inviter, lines, cta } = localizeInvite(invitation);
  // The sponsor named in the terms comes before the inviter. With neither, the contents are
  // summarized with an empty payer.
  const payer = terms.sponsor ?? inviter ?? '';
  const hasLimit = isLimitShown(limit);
  // The limit has its own card below, so its words are removed from the lines when that card is to
  // be shown. The cut to two lines comes first: a line left empty by the removal is skipped later
  // and no third line takes its place.
  const rights = lines.slice(0, 2).map((line) => (hasLimit ? stripLimitWords(line) : line));
  // Stays undefined for a tier without a preset or a badge, and then no pill is rendered.
  const badge = presetById(invitation.tier)?.badge;
  return (
    <>
      <article className="redeem__card" data-r19-invite-preview="">
        <header>
          <SharingAvatar name={botName} src={invitation.avatar} size={52} />
          <div>
            <h2>{botName}</h2>
            {inviter && <p>{t('iux.invited_by', { value0: inviter })}</p>}
          </div>
          {badge && <Pill>{t(badge)}</Pill>}
        </header>
        {rights.filter(Boolean).map((line) => (
          <p key={line}>{line}</p>
        ))}
        <SharedContentsList contents={summarizeShareContents(terms, payer)} place="invite" />
        <InviteLimitCard limit={limit} place="invite" />
        <GuestScopeSummary computer={computer} />
      </article>
      {needsTelegram && <TelegramHistory redeem={redeem} />}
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
          : needsTelegram
            ? t('Продолжить в вебе')
            : (cta ?? t('Добавить бота'))}
      </Button>
    </>
  );
}

/** Selects how much of the user's Telegram history the bot can use. */
function TelegramHistory({ redeem }: { redeem: Redeem }) {
  const { t } = useI18n();
  // The choice is stored in redeem, not here, because the claim is sent from there.
  const { invitation, scope, setScope } = redeem;
  // The later key wins, so recent_50 gets its own text while the other scopes keep the shared
  // labels.
  const labels = { ...telegramHistoryScopeLabels, recent_50: 'seq81.tg_recent' };
  return (
    <fieldset className="redeem__history" data-r19-history-scope="">
      <legend>{t('Что бот возьмёт из Telegram')}</legend>
      {telegramScopes(invitation).map((one) => (
        <label key={one} data-seq81-tg-scope={one}>
          <input
            type="radio"
            name="r19-scope"
            checked={one === scope}
            onChange={() => setScope(one)}
          />
          {t(labels[one])}
        </label>
      ))}
    </fieldset>
  );
}
