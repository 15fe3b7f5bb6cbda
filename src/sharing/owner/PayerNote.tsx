/*
 * Tells the owner in one short block who pays for the guests' answers, reading everything from a
 * share plan that was built elsewhere. The pool route is handled first and needs no account.
 * Otherwise a plan without a model gives an alert-styled line, and a complete one gives the
 * account and model, followed by a note on where that choice came from. The components hold no
 * state and change nothing in the plan.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { prettyModelId, providerBrandName } from '../providerNames';
import { findMissingModelReason, type SharePlan } from './sharePlan';

/** Shows which account pays for the guests and which model answers them. */
export function PayerNote({ plan }: { plan: SharePlan }) {
  const { t } = useI18n();
  const { route, choice, missing } = plan;
  if (route === 'pool') {
    return (
      <>
        <p className="share-payer" role="status" data-seq81-sub-summary="pool">
          {t('seq81.sub_pool_summary')}
        </p>
        <p className="share-note" data-seq81-pool-note="">
          {t('seq81.pool_note')}
        </p>
      </>
    );
  }
  // A missing choice and an empty model id are treated alike. A lost choice gets the alert role,
  // which screen readers announce at once; the other reasons use the calmer status role.
  if (!choice?.modelId) {
    const isMissing = missing === 'choice';
    return (
      <p
        className="share-alert"
        role={isMissing ? 'alert' : 'status'}
        data-seq81-sub-summary="sponsor"
        data-seq81-lost-pick={isMissing ? '' : undefined}
      >
        {t(findMissingModelReason(plan) ?? 'seq73.no_model_block')}
      </p>
    );
  }
  return (
    <>
      <p className="share-payer" role="status" data-seq81-sub-summary="sponsor">
        {t('seq81.sub_summary', { value0: choice.providerLabel, value1: choice.modelLabel })}
      </p>
      <SourceNote plan={plan} choice={choice} />
    </>
  );
}

interface SourceNoteProps {
  plan: SharePlan;
  choice: NonNullable<SharePlan['choice']>;
}

/** Explains why this model was selected. */
function SourceNote({ plan: { source, botModel, botAccount }, choice }: SourceNoteProps) {
  const { t } = useI18n();
  if (source === 'fallback') {
    return (
      <p className="share-alert" role="alert" data-seq81-source={source}>
        {t('seq81.sub_fallback')}
      </p>
    );
  }
  if (source === 'bot' || source === 'bot_unverified') {
    return (
      <p className="share-note" data-seq81-source={source}>
        {t('seq81.sub_from_bot')}
        {source === 'bot_unverified' && ` ${t('seq81.sub_unverified')}`}
      </p>
    );
  }
  // Account and model must both match. If the bot uses model x on account a and the owner picked y
  // on a, they differ, and the note names the bot's a and x. If the owner picked x on a, there is
  // no note.
  const isSame = botModel?.instanceId === choice.instanceId && botModel.model === choice.modelId;
  if (source !== 'picked' || !botModel || isSame) return null;
  const account = providerBrandName(botModel.instanceId, botAccount);
  return (
    <p className="share-note" data-seq81-source="picked-differs">
      {t('seq81.sub_changed', { value0: `${account} · ${prettyModelId(botModel.model)}` })}
    </p>
  );
}
