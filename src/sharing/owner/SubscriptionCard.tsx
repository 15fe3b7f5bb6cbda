/*
 * Shows the subscription that would pay for guests, with its state, a test button and a warning if
 * it cannot serve them. The outer card handles loading, an empty result and the switch between
 * several subscriptions. The inner part keeps the outcome of the last test and lays it over the
 * listed state, so the colour, the status text and the warning all follow the fresher answer.
 * Picking a subscription or moving to the pool is left to the callbacks of the parent.
 */
import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { EngineError } from '../../engine/errors';
import type {
  SponsorSubscription,
  SubscriptionState,
  SubscriptionTest,
} from '../../engine/records/subscription';
import { formatTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Skeleton } from '../../shell/kit/Skeleton';
import { SelectRow } from './shareSheetRows';
import { needsAttention, parseTestError } from './subscriptions';
import type { PayingAccounts } from './useSubscriptions';

/**
 * The Record type demands a colour for each state, so a newly added state does not compile until
 * it has one.
 */
const colors: Record<SubscriptionState, 'green' | 'yellow' | 'red'> = {
  ready: 'green',
  low: 'yellow',
  sign_in_required: 'yellow',
  exhausted: 'red',
  offline: 'red',
};

/**
 * Looked up with the displayed state once needsAttention has accepted it, so these keys must cover
 * the states which that function lets through. The states ready and low have no text here.
 */
const warnings = {
  exhausted: 'seq88.warn_exhausted',
  sign_in_required: 'seq88.warn_sign_in',
  offline: 'seq88.warn_offline',
};

type Translate = ReturnType<typeof useI18n>['t'];
/**
 * The part of a subscription that the texts need, so that a state overlaid with a test result can
 * be passed as well.
 */
type DisplayedStatus = Pick<SponsorSubscription, 'state' | 'remainingPct' | 'resetsAt'>;

/**
 * Turns a state into its label, for the list of subscriptions as well as for the status line. A
 * ready subscription with 60 percent left mentions the number, and one with an unknown quota is
 * simply called ready.
 */
function stateText({ state, remainingPct, resetsAt }: DisplayedStatus, t: Translate): string {
  if (state === 'low') return t('seq88.st_low', { value0: remainingPct ?? 0 });
  if (state === 'sign_in_required') return t('seq88.st_sign_in');
  if (state === 'offline') return t('seq88.st_offline');
  if (state === 'ready') {
    return remainingPct === null
      ? t('seq88.st_ready')
      : t('seq88.st_ready_pct', { value0: remainingPct });
  }
  // Only exhausted remains at this point. A new state would also end up here, so it needs a branch
  // of its own above.
  if (resetsAt === null) return t('seq88.st_exhausted');
  // Uses the Russian format in both languages, for example 05.03.
  const value0 = formatTime(resetsAt, { day: '2-digit', month: '2-digit' }, 'ru');
  return t('seq88.st_exhausted_until', { value0 });
}

interface SubscriptionCardProps extends PayingAccounts {
  picked: SponsorSubscription | undefined;
  modelId: string;
  onPick: (instanceId: string) => void;
  /** Undefined if the engine has no shared pool. */
  onSwitchToPool: (() => void) | undefined;
}

/** The subscription that pays for the guests, its state, and a button that tests it. */
export function SubscriptionCard({ picked, ...props }: SubscriptionCardProps) {
  const { t } = useI18n();
  const { subscriptions, isLoading, onPick } = props;
  // The placeholder is for the first load. During a later reload the known subscriptions stay
  // visible.
  if (isLoading && subscriptions.length === 0) {
    return (
      <div className="seq88-sub is-loading" aria-busy="true" data-seq88-sub="loading">
        <Skeleton label={t('Загружаем…')} lines={2} />
      </div>
    );
  }
  // Also reached after loading has finished with nothing to show.
  if (!picked) return null;
  return (
    <>
      {subscriptions.length > 1 && (
        <SelectRow
          label={t('seq88.sub_pick')}
          options={subscriptions.map((one) => ({
            id: one.instanceId,
            label: [one.label, t('seq88.src_cloud'), stateText(one, t)].join(' · '),
          }))}
          value={picked.instanceId}
          onChange={onPick}
          dataAttributes={{ 'data-seq88-pick': '' }}
        />
      )}
      {/* The key resets the test result when another subscription is selected. */}
      <SubscriptionDetails key={picked.instanceId} {...props} subscription={picked} />
    </>
  );
}

interface SubscriptionDetailsProps extends Omit<SubscriptionCardProps, 'picked'> {
  subscription: SponsorSubscription;
}

function SubscriptionDetails({
  subscription,
  isAssumed,
  modelId,
  onSwitchToPool,
}: SubscriptionDetailsProps) {
  const { t } = useI18n();
  const [isTesting, setIsTesting] = useState(false);
  // Null means not tested yet, and unavailable means that the test itself gave no verdict. An
  // object is a verdict on the subscription, good or bad.
  const [test, setTest] = useState<SubscriptionTest | 'unavailable' | null>(null);
  const testResult = test === 'unavailable' ? null : test;
  // The test wins where it has a value. If the list says ready with 60 percent and the test says
  // low with 10, the card shows low with 10. If the test does not know the percentage, the listed
  // 60 stays. The reset time comes from the list in either case.
  const displayed = {
    state: testResult?.state ?? subscription.state,
    remainingPct: testResult?.remainingPct ?? subscription.remainingPct,
    resetsAt: subscription.resetsAt,
  };

  // The last result stays on screen while a new test runs, because it is replaced only when the
  // answer arrives. The button is disabled meanwhile, which prevents overlapping tests.
  const runTest = async () => {
    setIsTesting(true);
    try {
      // Tests the model that guests would get. If none is chosen, the subscription's own model is
      // used.
      const result = await SharingApi.testSponsorSubscription({
        source: 'cloud',
        instance_id: subscription.instanceId,
        model_id: modelId || subscription.modelId,
        device_id: null,
      });
      setTest(result);
    } catch (failure) {
      // Other errors, and engine errors without a code, become an empty code.
      const code = failure instanceof EngineError ? (failure.code ?? '') : '';
      // A failed request can still say something about the subscription. Codes that parseTestError
      // recognizes become a normal result, and the rest count as unavailable.
      setTest(parseTestError(code) ?? 'unavailable');
    }
    // Reached after success and failure alike, since the catch block does not throw again. Without
    // it the button would stay disabled.
    setIsTesting(false);
  };
  // Called only when a test has ended, so a missing result here means unavailable and not
  // untested. A failure is described with the displayed state, so this line agrees with the status
  // above it.
  const resultText = () => {
    if (!testResult) return t('seq88.test_unavailable');
    if (!testResult.works) return t('seq88.test_fail', { value0: stateText(displayed, t) });
    return testResult.remainingPct === null
      ? t('seq88.test_ok')
      : t('seq88.test_ok_pct', { value0: testResult.remainingPct });
  };

  return (
    <div className="seq88-sub" data-seq88-sub="cloud" data-seq88-state={displayed.state}>
      <SettingsRow
        label={
          <span className="seq88-sub__head">
            <span className="seq88-badge seq88-badge--cloud" data-seq88-source="cloud">
              <Pill>{t('seq88.src_cloud')}</Pill>
            </span>
            <span data-seq88-name="">{subscription.label}</span>
          </span>
        }
        sub={
          <span
            className={`seq88-status seq88-status--${colors[displayed.state]}`}
            data-seq88-status=""
          >
            {stateText(displayed, t)}
          </span>
        }
        trailing={
          <Button
            size="sm"
            disabled={isTesting}
            aria-label={t('seq88.test_aria')}
            data-seq88-test=""
            onClick={runTest}
          >
            {t(isTesting ? 'seq88.testing' : 'seq88.test')}
          </Button>
        }
      />
      {test && (
        <p
          className="share-note"
          role="status"
          data-seq88-test-result={testResult ? (testResult.works ? 'ok' : 'fail') : 'unavailable'}
        >
          {resultText()}
        </p>
      )}
      {isAssumed && <p className="share-note">{t('seq88.fallback_note')}</p>}
      {needsAttention(displayed.state) && (
        <div className="share-alert" role="alert" data-seq88-warn={displayed.state}>
          <p>{t(warnings[displayed.state])}</p>
          {onSwitchToPool && (
            <>
              <p>{t('seq88.warn_hint')}</p>
              <Button size="sm" data-seq88-to-pool="" onClick={onSwitchToPool}>
                {t('seq88.warn_to_pool')}
              </Button>
            </>
          )}
        </div>
      )}
    </div>
  );
}
