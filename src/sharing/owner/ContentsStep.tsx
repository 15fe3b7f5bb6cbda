import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { prettyModelId, providerBrandName } from '../providerNames';
import { type HistoryScope, isHistoryShared } from '../shareSettings';
import { ChoiceRow, LockedRow, ToggleRow } from './controls';
import { isSealed } from './shareForm';
import { findObstacle, type SheetPartProps } from './sharePlan';

const historyTexts: Record<HistoryScope, string> = {
  fresh_only: 'seq81.history_fresh',
  recent_50: 'seq81.history_recent',
  profile_only: 'seq81.history_profile',
  full_history: 'seq81.history_full',
};

const historyNotes: Record<HistoryScope, string> = {
  fresh_only: 'seq73.history_clean_note',
  recent_50: 'seq73.history_with_note',
  profile_only: 'seq73.history_profile_note',
  full_history: 'seq73.history_with_note',
};

const logsMark = { 'data-seq81-logs-row': '' };
const knowledgeMark = { 'data-seq81-knowledge-row': '' };

/** What of the bot goes with it, and who pays for its answers. */
export function ContentsStep({ form, plan, change }: SheetPartProps) {
  const { t } = useI18n();
  const obstacle = findObstacle(plan);
  return (
    <SettingsGroup
      title={t('seq81.what_title')}
      testId="seq81-what"
      marks={{ 'data-seq81-what': '' }}
    >
      {plan.hasPool && (
        <ChoiceRow
          label={t('seq81.route_label')}
          options={[
            {
              value: 'sponsor',
              label: t('seq81.route_sponsor'),
              marks: { 'data-seq81-route': 'sponsor' },
            },
            { value: 'pool', label: t('seq81.route_pool'), marks: { 'data-seq81-route': 'pool' } },
          ]}
          value={plan.route}
          onChange={(route) => change({ route })}
        />
      )}
      {obstacle && !plan.choice?.modelId ? (
        <p
          className="share-alert"
          data-seq73-no-model=""
          data-seq81-sub-summary={plan.route}
          data-seq81-lost-pick={plan.lost === 'choice' ? '' : undefined}
        >
          {t(obstacle)}
        </p>
      ) : (
        <PayerRow plan={plan} />
      )}
      {isSealed(form) ? (
        <>
          <LockedRow
            label={t('seq81.history_row')}
            note={t('seq73.history_sealed')}
            marks={{ 'data-seq73-history': '' }}
          />
          <LockedRow
            label={t('seq81.logs_row')}
            note={t('seq81.logs_needs_history')}
            marks={logsMark}
          />
          <LockedRow
            label={t('seq81.knowledge_row')}
            note={t('seq81.knowledge_sealed')}
            marks={{ ...knowledgeMark, 'data-seq81-knowledge-sealed': '' }}
          />
        </>
      ) : (
        <OpenContents form={form} change={change} />
      )}
      <LockedRow label={t('seq81.secrets_row')} note={t('seq81.secrets_note')} />
    </SettingsGroup>
  );
}

/** Who pays, and why it is this one. */
function PayerRow({ plan }: Pick<SheetPartProps, 'plan'>) {
  const { t } = useI18n();
  const { route, choice, source, botModel, isSubscription } = plan;
  if (route === 'pool' || !choice) {
    return (
      <SettingsRow
        label={t('seq81.sub_pool_summary')}
        sub={<span data-seq81-pool-note="">{t('seq81.pool_note')}</span>}
        marks={{ 'data-seq81-sub-summary': 'pool' }}
      />
    );
  }
  const findOrigin = () => {
    if (source === 'bot') return { from: source, text: t('seq81.sub_from_bot') };
    if (source === 'bot_unverified') {
      return { from: source, text: `${t('seq81.sub_from_bot')} ${t('seq81.sub_unverified')}` };
    }
    if (source === 'fallback') return { from: source, text: t('seq81.sub_fallback') };
    const isSame = botModel?.instanceId === choice.instanceId && botModel.model === choice.modelId;
    if (!botModel || isSame) return null;
    const value0 = `${providerBrandName(botModel.instanceId)} · ${prettyModelId(botModel.model)}`;
    return { from: 'picked-differs', text: t('seq81.sub_changed', { value0 }) };
  };
  const origin = findOrigin();
  return (
    <SettingsRow
      label={
        isSubscription
          ? t('seq81.sub_summary', { value0: choice.providerLabel, value1: choice.modelLabel })
          : `${choice.providerLabel} · ${choice.modelLabel}`
      }
      sub={origin && <span data-seq81-source={origin.from}>{origin.text}</span>}
      marks={{ 'data-seq81-sub-summary': route }}
    />
  );
}

function OpenContents({ form, change }: Pick<SheetPartProps, 'form' | 'change'>) {
  const { t } = useI18n();
  const { history, hasLogs, hasKnowledge, preset } = form;
  const isOffice = preset?.id === 'team_office';
  const scopes = isOffice
    ? (['profile_only', 'fresh_only'] as const)
    : (['fresh_only', 'recent_50', 'full_history'] as const);
  return (
    <>
      <ChoiceRow
        label={t('seq81.history_row')}
        note={
          <span data-seq73-history="">
            <span data-seq73-history-note="">{t(historyNotes[history])}</span>
            {isOffice && <span data-seq73-office-note=""> {t('seq73.history_office_limit')}</span>}
          </span>
        }
        options={scopes.map((scope) => ({
          value: scope as typeof history,
          label: t(historyTexts[scope]),
          marks: { 'data-seq81-history-pick': scope },
        }))}
        value={history}
        onChange={(next) => change({ history: next })}
        marks={{ 'data-seq81-history': '' }}
      />
      {isHistoryShared(history) ? (
        <ToggleRow
          label={t('seq81.logs_row')}
          note={t('seq81.logs_note')}
          isOn={hasLogs}
          onChange={(next) => change({ hasLogs: next })}
          testId="seq81-logs"
          marks={logsMark}
        />
      ) : (
        <LockedRow
          label={t('seq81.logs_row')}
          note={t('seq81.logs_needs_history')}
          marks={logsMark}
        />
      )}
      <ToggleRow
        label={t('seq81.knowledge_row')}
        note={t('seq81.knowledge_note')}
        isOn={hasKnowledge}
        onChange={(next) => change({ hasKnowledge: next })}
        testId="seq81-knowledge"
        marks={knowledgeMark}
      />
    </>
  );
}
