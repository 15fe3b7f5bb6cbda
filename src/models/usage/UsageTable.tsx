/*
 * Renders one table row per group of a usage report. The grouping stored in the report sets the
 * headings, so they match the rows even while a report with another grouping is loading. Each bar
 * compares a group with the largest one and has no label, so screen readers skip it and read the
 * token count in the next cell.
 */
import type { UsageReport } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { UsageBar } from './UsageBar';
import { costText, formatTokenCount } from './usageFormats';

/** The usage of each bot or model. The bars are relative to the highest usage. */
export function UsageTable({ report: { groups, groupBy } }: { report: UsageReport }) {
  const { t } = useI18n();
  const isByBot = groupBy === 'bot';
  // The 1 prevents a division by zero when no group has tokens. With a maximum of 2000, a group
  // with 500 gets a bar of 25%, and one with 10 would get 0.5% but is raised to 1% to stay
  // visible.
  const maxTokens = Math.max(1, ...groups.map(({ barTokens }) => barTokens));
  return (
    <table
      className="usage-table"
      aria-label={isByBot ? t('Расходы по ботам') : t('Расходы по источникам')}
    >
      <thead>
        <tr>
          <th scope="col">{isByBot ? t('Бот') : t('Источник')}</th>
          <th scope="col">{t('Токены')}</th>
          <th scope="col">{t('Ответы')}</th>
          <th scope="col">{t('Стоимость')}</th>
        </tr>
      </thead>
      <tbody>
        {groups.map((group) => (
          <tr key={group.key}>
            <th scope="row">
              {group.label}
              <UsageBar
                isLimit={false}
                percent={Math.max(1, (group.barTokens / maxTokens) * 100)}
              />
            </th>
            <td>{formatTokenCount(group.barTokens)}</td>
            <td>{group.turns}</td>
            <td>{costText(group.costUsd, group.isUnpriced)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
