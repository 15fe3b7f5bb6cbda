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
import { Pill, type PillTone } from '../../shell/kit/Pill';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { needsAttention, readFailedTest } from './subscriptions';

const tones: Record<SubscriptionState, PillTone> = {
  ready: 'success',
  low: 'warning',
  sign_in_required: 'warning',
  exhausted: 'danger',
  offline: 'danger',
};

const warnings = {
  exhausted: 'seq88.warn_exhausted',
  sign_in_required: 'seq88.warn_sign_in',
  offline: 'seq88.warn_offline',
};

type Translate = ReturnType<typeof useI18n>['t'];
type Standing = Pick<SponsorSubscription, 'state' | 'remainingPct' | 'resetsAt'>;

function stateText({ state, remainingPct, resetsAt }: Standing, t: Translate): string {
  if (state === 'low') return t('seq88.st_low', { value0: remainingPct ?? 0 });
  if (state === 'sign_in_required') return t('seq88.st_sign_in');
  if (state === 'offline') return t('seq88.st_offline');
  if (state === 'ready') {
    return remainingPct === null
      ? t('seq88.st_ready')
      : t('seq88.st_ready_pct', { value0: remainingPct });
  }
  if (resetsAt === null) return t('seq88.st_exhausted');
  const value0 = formatTime(resetsAt, { day: '2-digit', month: '2-digit' }, 'ru');
  return t('seq88.st_exhausted_until', { value0 });
}

interface SubscriptionCardProps {
  subscription: SponsorSubscription;
  /** The engine could not say how it stands. */
  isAssumed: boolean;
  modelId: string;
  /** Absent where the engine has no pool. */
  onSwitchToPool: (() => void) | undefined;
}

/** Whether the account that pays for the guests can answer, and a way to try it. */
export function SubscriptionCard({
  subscription,
  isAssumed,
  modelId,
  onSwitchToPool,
}: SubscriptionCardProps) {
  const { t } = useI18n();
  const [isTesting, setIsTesting] = useState(false);
  const [test, setTest] = useState<SubscriptionTest | 'unavailable' | null>(null);
  const tested = test === 'unavailable' ? null : test;
  const shown: Standing = {
    state: tested?.state ?? subscription.state,
    remainingPct: tested?.remainingPct ?? subscription.remainingPct,
    resetsAt: subscription.resetsAt,
  };

  const ask = async () => {
    setIsTesting(true);
    try {
      const { instanceId } = subscription;
      const result = await SharingApi.testSponsorSubscription({
        source: 'cloud',
        instance_id: instanceId,
        model_id: modelId || subscription.modelId,
        device_id: null,
      });
      setTest(result);
    } catch (failure) {
      const code = failure instanceof EngineError ? (failure.code ?? '') : '';
      setTest(readFailedTest(code) ?? 'unavailable');
    }
    setIsTesting(false);
  };
  const resultText = () => {
    if (!tested) return t('seq88.test_unavailable');
    if (!tested.works) return t('seq88.test_fail', { value0: stateText(shown, t) });
    return tested.remainingPct === null
      ? t('seq88.test_ok')
      : t('seq88.test_ok_pct', { value0: tested.remainingPct });
  };

  return (
    <div className="seq88-sub" data-seq88-sub="cloud" data-seq88-state={shown.state}>
      <SettingsRow
        label={<span data-seq88-name="">{subscription.label}</span>}
        sub={isAssumed && t('seq88.fallback_note')}
        trailing={
          <>
            <span data-seq88-status="">
              <Pill tone={tones[shown.state]}>{stateText(shown, t)}</Pill>
            </span>
            <Button
              size="sm"
              disabled={isTesting}
              aria-label={t('seq88.test_aria')}
              data-seq88-test=""
              onClick={ask}
            >
              {t(isTesting ? 'seq88.testing' : 'seq88.test')}
            </Button>
          </>
        }
      />
      {test && (
        <p
          className="share-note"
          role="status"
          data-seq88-test-result={tested ? (tested.works ? 'ok' : 'fail') : 'unavailable'}
        >
          {resultText()}
        </p>
      )}
      {needsAttention(shown.state) && (
        <div className="share-alert" role="alert" data-seq88-warn={shown.state}>
          <p>{t(warnings[shown.state])}</p>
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
