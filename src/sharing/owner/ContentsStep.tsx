/*
 * Renders the part of the share sheet that selects who pays and what data goes along with the bot.
 * The component keeps no state: it reads `form` and `plan`, and each control sends a patch with
 * the one field it changes through `change`. A sealed form gets fixed locked rows for history,
 * logs and knowledge, while other forms get the live controls of `ContentRows`. The row for
 * secrets is locked in both cases.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { type HistoryScope, isHistoryShared } from '../shareSettings';
import { PayerNote } from './PayerNote';
import { isSealed } from './shareForm';
import type { SheetPartProps } from './sharePlan';
import { ChoiceRow, LockedRow, ToggleRow } from './shareSheetRows';

/**
 * The Record type makes a new history scope fail to compile until it has a text here. It does not
 * make the scope selectable: the lists in `ContentRows` decide that.
 */
const historyTexts: Record<HistoryScope, string> = {
  fresh_only: 'seq81.history_fresh',
  recent_50: 'seq81.history_recent',
  profile_only: 'seq81.history_profile',
  full_history: 'seq81.history_full',
};

/**
 * Shared by the locked and the live variant of the logs row, so the same selector finds the row
 * whichever one is rendered.
 */
const logsAttributes = { 'data-seq81-logs-row': '' };
const knowledgeAttributes = { 'data-seq81-knowledge-row': '' };

/** Selects who pays for the answers to guests, and which data of the bot is shared. */
export function ContentsStep({ form, plan, change }: SheetPartProps) {
  // The route control shows `plan.route`, the route the plan arrived at, but a choice is sent as a
  // `route` patch. The pool option stays visible without a pool and is only disabled.
  const { t } = useI18n();
  return (
    <SettingsGroup
      title={t('seq81.what_title')}
      testId="seq81-what"
      dataAttributes={{ 'data-seq81-what': '' }}
    >
      <ChoiceRow
        title={t('seq81.sub_row')}
        label={t('seq81.route_label')}
        options={[
          {
            value: 'sponsor',
            label: t('seq81.route_sponsor'),
            dataAttributes: { 'data-seq81-route': 'sponsor' },
          },
          {
            value: 'pool',
            label: t('seq81.route_pool'),
            dataAttributes: { 'data-seq81-route': 'pool' },
            isDisabled: !plan.hasPool,
          },
        ]}
        value={plan.route}
        onChange={(route) => change({ route })}
      />
      <PayerNote plan={plan} />
      {isSealed(form) ? (
        <>
          <LockedRow label={t('seq81.history_row')} note={t('seq73.history_sealed')} />
          <LockedRow
            label={t('seq81.logs_row')}
            note={t('seq81.logs_needs_history')}
            dataAttributes={logsAttributes}
          />
          <LockedRow
            label={t('seq81.knowledge_row')}
            note={t('seq81.knowledge_sealed')}
            dataAttributes={{ ...knowledgeAttributes, 'data-seq81-knowledge-sealed': '' }}
          />
        </>
      ) : (
        <ContentRows form={form} change={change} />
      )}
      <LockedRow label={t('seq81.secrets_row')} note={t('seq81.secrets_note')} />
    </SettingsGroup>
  );
}

/**
 * Mounted only for forms that are not sealed. Logs depend on history: when `isHistoryShared` is
 * false for the selected scope, the toggle gives way to a locked row, even if `hasLogs` is true.
 * Knowledge has no such condition.
 */
function ContentRows({ form, change }: Pick<SheetPartProps, 'form' | 'change'>) {
  const { t } = useI18n();
  const { history, hasLogs, hasKnowledge, preset } = form;
  // The `team_office` preset can offer only the profile or a fresh start, so `recent_50` and
  // `full_history` are never options there. The cast to `HistoryScope` below widens the option
  // type, so that `history` and the picked value fit both lists.
  const scopes =
    preset?.id === 'team_office'
      ? (['profile_only', 'fresh_only'] as const)
      : (['fresh_only', 'recent_50', 'full_history'] as const);
  return (
    <>
      <ChoiceRow
        label={t('seq81.history_row')}
        options={scopes.map((scope) => ({
          value: scope as HistoryScope,
          label: t(historyTexts[scope]),
          dataAttributes: { 'data-seq81-history-pick': scope },
        }))}
        value={history}
        onChange={(next) => change({ history: next })}
        dataAttributes={{ 'data-seq81-history': '' }}
      />
      {isHistoryShared(history) ? (
        <ToggleRow
          label={t('seq81.logs_row')}
          note={t('seq81.logs_note')}
          isOn={hasLogs}
          onChange={(next) => change({ hasLogs: next })}
          testId="seq81-logs"
          dataAttributes={logsAttributes}
        />
      ) : (
        <LockedRow
          label={t('seq81.logs_row')}
          note={t('seq81.logs_needs_history')}
          dataAttributes={logsAttributes}
        />
      )}
      <ToggleRow
        label={t('seq81.knowledge_row')}
        note={t('seq81.knowledge_note')}
        isOn={hasKnowledge}
        onChange={(next) => change({ hasKnowledge: next })}
        testId="seq81-knowledge"
        dataAttributes={knowledgeAttributes}
      />
    </>
  );
}
