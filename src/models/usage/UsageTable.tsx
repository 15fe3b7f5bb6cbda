import type { UsageReport } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { UsageBar } from './UsageBar';
import { formatSpendUsd, formatTokenCount } from './usageFormats';

/** What each bot or model has used; the bars compare them with the thirstiest. */
export function UsageTable({ report: { groups, groupBy } }: { report: UsageReport }) {
  const { t } = useI18n();
  const isByBot = groupBy === 'bot';
  const most = Math.max(1, ...groups.map(({ barTokens }) => barTokens));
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
        {groups.map(({ key, label, barTokens, turns, costUsd }) => (
          <tr key={key}>
            <th scope="row">
              {label}
              <UsageBar isLimit={false} percent={Math.max(1, (barTokens / most) * 100)} />
            </th>
            <td>{formatTokenCount(barTokens)}</td>
            <td>{turns}</td>
            <td>{formatSpendUsd(costUsd)}</td>
          </tr>
        ))}
      </tbody>
    </table>
  );
}
