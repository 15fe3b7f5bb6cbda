/*
 * Decides from the phase of the allowance which card to show once free messages have run out, or
 * shows nothing. A user without an account gets a sign-in offer that opens the email form in
 * place, and the form hands the new allowance to the caller through `onSignedIn`. A signed-in user
 * gets an explanation of the limit that was reached and, if the caller passes `onByo`, a way to
 * connect own models. The cards keep no copy of the allowance, so they change or disappear only
 * when the parent passes a new `status`.
 */
import { useId, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { EmailCodeSignIn } from './EmailCodeSignIn';
import { formatUsd, useStarterLimits } from './limits';
import { utcTime } from './resetTexts';
import {
  isStarterCostCapReached,
  type StarterAllowance,
  type StarterStatus,
  starterPhase,
} from './status';
import './StarterChoiceCard.css';

interface StarterChoiceCardProps {
  status: StarterStatus;
  /** Called with the new allowance after the sign-in. */
  onSignedIn: (status: StarterStatus) => void;
  /** Opens the settings for the user's own models. */
  onByo?: () => void;
}

/**
 * Narrows the status to the available kind, whose counters the cards read. `StarterChoiceCard`
 * returns early for the other kind, so the cards need no check of their own.
 */
interface ChoiceProps extends Omit<StarterChoiceCardProps, 'status'> {
  status: StarterAllowance;
}

/**
 * Shown when a user without an account has no free messages left. Offers to sign in, because an
 * account gets more.
 */
function SignInChoice({ status, onSignedIn, onByo }: ChoiceProps) {
  const { t } = useI18n();
  const limits = useStarterLimits();
  const titleId = useId();
  // Closing the form unmounts it, so the typed address and a code request in progress are
  // forgotten when it is opened again.
  const [isSigningIn, setIsSigningIn] = useState(false);
  // `||` and not `??`, because a limit of 0 would also make a meaningless title and has to fall
  // back to the general limit.
  const limit = status.limit || limits.anonLimit;
  // With limits of 20 and 100 the button offers +80 messages. The lower bound keeps it from
  // offering a negative number if the account limit is ever the smaller one.
  const more = Math.max(0, limits.accountLimit - limits.anonLimit);
  return (
    <section
      className="starter-choice83"
      aria-labelledby={titleId}
      data-starter-choice="anon_exhausted"
    >
      <span className="eyebrow">
        {t('Starter · {value0}/{value1}', { value0: status.used, value1: limit })}
      </span>
      <h3 id={titleId}>{t('{value0} бесплатных сообщений использованы', { value0: limit })}</h3>
      <p>{t('История диалога сохранена. Выберите, как продолжить:')}</p>
      <div className="starter-choice83__paths">
        <div>
          <Button
            variant="primary"
            aria-expanded={isSigningIn}
            onClick={() => setIsSigningIn(!isSigningIn)}
            data-starter-signin=""
          >
            {t('Войти бесплатно (+{value0} сообщений)', { value0: more })}
          </Button>
          <small>
            {t('Аккаунт Tolva по коду на почту · до {value0} в день', {
              value0: limits.dailyLimit,
            })}
          </small>
        </div>
        {onByo && (
          <div>
            <Button onClick={onByo} data-starter-byo="">
              {t('Подключить свои ключи / подписки')}
            </Button>
            <small>{t('BYO — $0 от Tolva')}</small>
          </div>
        )}
      </div>
      {isSigningIn && <EmailCodeSignIn onSignedIn={onSignedIn} />}
    </section>
  );
}

/**
 * Returns texts that name the used-up limit: the messages of today, all messages, or their cost.
 */
function useLimitTexts(status: StarterAllowance) {
  const { t } = useI18n();
  const limits = useStarterLimits();
  const { used, dailyUsed, dailyLimit } = status;
  const value1 = status.limit || limits.accountLimit;
  // Checked first, because this is the one case where waiting helps, and its text names the time
  // at which new messages come. The counts shown are those of today and not the totals.
  if (starterPhase(status) === 'daily_limit') {
    return {
      eyebrow: t('Starter · {value0}/{value1} сегодня', { value0: dailyUsed, value1: dailyLimit }),
      title: t('Дневной лимит Starter исчерпан'),
      text: t(
        '{value0} новых сообщений — после {value1}. История сохранена; продолжить сейчас можно так:',
        { value0: dailyLimit, value1: utcTime(status.dailyResetAtUtc) },
      ),
    };
  }
  const title = t('Starter завершён');
  // Must come before the text about messages. With 60 of 100 messages used and the cost cap
  // reached, that text would wrongly say that all 100 are used.
  if (isStarterCostCapReached(status)) {
    // A cap of 0 in the status falls back to the general one, so the text does not name a limit of
    // zero.
    const value0 = formatUsd(status.costCapUsd || limits.accountCostCapUsd);
    return {
      eyebrow: t('Starter · лимит {value0}', { value0 }),
      title,
      text: t(
        'Бесплатный лимит {value0} израсходован раньше {value1} сообщений. История сохранена; выберите путь:',
        { value0, value1 },
      ),
    };
  }
  return {
    eyebrow: t('Starter · {value0}/{value1}', { value0: used, value1 }),
    title,
    text: t('Все {value0} бесплатных сообщений использованы. История сохранена; выберите путь:', {
      value0: value1,
    }),
  };
}

/**
 * Shown when a signed-in user has no free messages left, for today or at all. Offers to connect
 * an own model.
 */
function OwnModelChoice({ status, onByo }: ChoiceProps) {
  const { t } = useI18n();
  const titleId = useId();
  const { eyebrow, title, text } = useLimitTexts(status);
  return (
    <section
      className="starter-choice83 is-complete"
      aria-labelledby={titleId}
      data-starter-choice={starterPhase(status)}
      data-starter-cap={isStarterCostCapReached(status) ? 'cost' : 'messages'}
    >
      <span className="eyebrow">{eyebrow}</span>
      <h3 id={titleId}>{title}</h3>
      <p>{text}</p>
      {onByo && (
        <div className="starter-choice83__paths">
          <div>
            <Button onClick={onByo} data-starter-byo="">
              {t('BYO — свои ключи и подписки')}
            </Button>
            <small>{t('$0 от Tolva · Claude, Codex, Gemini, Ollama')}</small>
          </div>
        </div>
      )}
    </section>
  );
}

/** Shown above the text field while a used-up allowance keeps the bot from answering. */
export function StarterChoiceCard({ status, ...callbacks }: StarterChoiceCardProps) {
  // Also narrows the type, so that the phase and the cards below receive a status with counters.
  if (!status.available) return null;
  switch (starterPhase(status)) {
    case 'anon_exhausted':
      return <SignInChoice status={status} {...callbacks} />;
    case 'complete':
    // Both phases share a card, because only the texts differ, and `useLimitTexts` tells them
    // apart.
    case 'daily_limit':
      return <OwnModelChoice status={status} {...callbacks} />;
    default:
      return null;
  }
}
