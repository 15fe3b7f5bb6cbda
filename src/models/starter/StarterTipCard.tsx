/*
 * Renders at most one tip about the free allowance below an answer. `useTip` picks the tip and
 * supplies the signals, and the `views` table turns the tip's name into one of three components
 * that share the same props. The status comes straight from the caller's context, while the reset
 * time and the remaining count are worked out during rendering. Hiding runs the other way: a
 * button calls `onHide`, which hands the name of the current tip back to the hook. The cards keep
 * no state of their own.
 */
import { Gauge, Send, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { lazyFunctions } from '../../shell/screens/lazyFunctions';
import { starterResetAt, starterResetText } from './resetTexts';
import type { StarterSignals } from './signals';
import type { StarterStatus } from './status';
import { type TipContext, useTip } from './useTip';
import './StarterTipCard.css';

interface TipProps {
  status: StarterStatus;
  signals: StarterSignals;
  onHide: () => void;
  /** Opens the settings for the user's own subscription. */
  onConnect?: () => void;
}

function TipText({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="starter93__words">
      <strong>{title}</strong>
      {children}
    </div>
  );
}

function HideButton({ onHide }: Pick<TipProps, 'onHide'>) {
  const { t } = useI18n();
  return (
    <Button variant="ghost" size="sm" onClick={onHide} data-starter93-action="hide">
      {t('Скрыть')}
    </Button>
  );
}

/**
 * `isMain` only changes the look: the exhausted tip makes this its primary button, while the
 * warning leaves it secondary because the user can still go on writing.
 */
function ConnectButton({ onConnect, isMain }: Pick<TipProps, 'onConnect'> & { isMain?: true }) {
  const { t } = useI18n();
  // Without a handler the button would do nothing, so it is left out. The tips can therefore pass
  // on the optional `onConnect` unchecked.
  if (!onConnect) return null;
  return (
    <Button
      variant={isMain ? 'primary' : 'secondary'}
      size="sm"
      onClick={onConnect}
      data-starter93-action="byo"
    >
      {t('Подключить свою подписку')}
    </Button>
  );
}

function IntroTip({ onHide }: TipProps) {
  const { t } = useI18n();
  return (
    <aside
      className="starter93 starter93--intro"
      role="note"
      aria-label={t('Совет Tolva')}
      data-starter93="intro"
    >
      <Send aria-hidden="true" />
      <TipText title={t('Подключите Telegram (@tolvaagent) за 1 минуту')}>
        <p>{t('6-значный код свяжет Telegram с вашим Tolva.')}</p>
        <p>
          {t(
            'В @tolvaagent команда /vantrel в 1 тап откроет живого консьержа Vantrel — без ключей.',
          )}
        </p>
        <div className="starter93__actions">
          <Button
            variant="primary"
            size="sm"
            onClick={lazyFunctions.telegramBridge.openTelegramBridgeSettings}
            data-starter93-action="pair"
          >
            {t('Привязать Telegram')}
          </Button>
          <HideButton onHide={onHide} />
        </div>
      </TipText>
    </aside>
  );
}

/**
 * Anonymous users have one total allowance, the other tiers a daily one, so the tier decides which
 * pair of numbers and which sentence is used. With a daily limit of 20 and 4 left, the text is
 * filled with `left` = 4 and `limit` = 20.
 */
function RemainingText({ status, signals }: Pick<TipProps, 'status' | 'signals'>) {
  const { t, language } = useI18n();
  if (!status.available) return null;
  const isAnon = status.tier === 'anon';
  const remaining = isAnon ? status.remaining : status.dailyRemaining;
  const limit = isAnon ? status.limit : status.dailyLimit;
  // A limit of zero would give a pointless "0 of 0", so the whole paragraph is dropped.
  if (limit <= 0) return null;
  const text = isAnon ? 'Осталось: {left} из {limit}.' : 'Осталось сегодня: {left} из {limit}.';
  // The anonymous count is not a daily one, so no reset time is promised for it. For the others
  // `when` may still be null if the time is unknown, and then the second sentence is missing.
  const when = isAnon ? null : starterResetText(starterResetAt(status, signals), language);
  return (
    <p>
      <span data-starter93-left={remaining}>{t(text, { left: remaining, limit })}</span>
      {when && <span data-starter93-reset=""> {t('Обновится {when}.', { when })}</span>}
    </p>
  );
}

/**
 * `role="status"` with a polite live region lets screen readers announce the warning without
 * interrupting. The tier attribute reads `derived` if the signals name no warning tier, because
 * the warning can also follow from the counts alone.
 */
function WarnTip({ status, signals, onHide, onConnect }: TipProps) {
  const { t } = useI18n();
  return (
    <aside
      className="starter93 starter93--warn"
      role="status"
      aria-live="polite"
      data-starter93="warn"
      data-starter93-tier={signals.warningTier ?? 'derived'}
    >
      <Gauge aria-hidden="true" />
      <TipText title={t('Дневной лимит Starter почти исчерпан')}>
        <RemainingText status={status} signals={signals} />
        <p>{t('Можно писать дальше — или подключить свою подписку без лимитов Starter.')}</p>
        <div className="starter93__actions">
          <ConnectButton onConnect={onConnect} />
          <HideButton onHide={onHide} />
        </div>
      </TipText>
    </aside>
  );
}

function ExhaustedTip({ status, signals, onHide, onConnect }: TipProps) {
  const { t, language } = useI18n();
  // Null if neither the signals nor the status give a readable time. The title then has to do
  // without it, as a separate sentence rather than one with an empty placeholder.
  const when = starterResetText(starterResetAt(status, signals), language);
  const title = when
    ? t('Дневной лимит Starter исчерпан — обновится {when}', { when })
    : t('Дневной лимит Starter исчерпан');
  return (
    <aside
      className="starter93 starter93--exhausted"
      role="status"
      aria-live="polite"
      data-starter93="exhausted"
    >
      <Gauge aria-hidden="true" />
      <TipText title={title}>
        <p>{t('Продолжайте сейчас со своей подпиской или в Telegram через @tolvaagent.')}</p>
        <div className="starter93__actions">
          <ConnectButton onConnect={onConnect} isMain />
          <a
            className="button button--secondary button--sm"
            href="https://t.me/tolvaagent"
            target="_blank"
            rel="noopener noreferrer"
            data-starter93-action="tolvaagent"
          >
            {t('r20c.open_telegram')}
          </a>
        </div>
      </TipText>
      <Button
        variant="ghost"
        size="icon"
        className="starter93__close"
        aria-label={t('Скрыть до завтра')}
        title={t('Скрыть до завтра')}
        onClick={onHide}
        data-starter93-hide="exhausted"
      >
        <X aria-hidden="true" />
      </Button>
    </aside>
  );
}

/**
 * The keys must match the names of the tips that `useTip` returns, since they are looked up
 * directly. A new tip needs an entry here.
 */
const views = { intro: IntroTip, warn: WarnTip, exhausted: ExhaustedTip };

interface StarterTipCardProps extends TipContext {
  onConnectSubscription?: () => void;
}

/** A tip about the free allowance, shown below an answer. */
export function StarterTipCard({ onConnectSubscription, ...context }: StarterTipCardProps) {
  // The hook runs before the early return below, as React requires the same hooks in every render.
  // It receives the whole context, so a field added to `TipContext` reaches it without a change
  // here.
  const { tip, signals, hide } = useTip(context);
  if (!tip) return null;
  // The capital letter matters: JSX would treat a lowercase name as an HTML element.
  const View = views[tip];
  return (
    <View
      status={context.status}
      signals={signals}
      onHide={() => hide(tip)}
      onConnect={onConnectSubscription}
    />
  );
}
