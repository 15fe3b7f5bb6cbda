/*
 * Shows the totals of a report as a description list of four tiles. Usage covered by subscriptions
 * comes from `notBilled` and has its own tile, while the other values come from `total`. The two
 * cost tiles share the `isUnpriced` flag, which `costText` receives with the amount.
 */
import type { ReactNode } from 'react';
import type { UsageReport } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { formatCountedNoun } from '../../i18n/pluralForms';
import { costText, formatTokenCount } from './usageFormats';

interface TileProps {
  label: string;
  value: string;
  children: ReactNode;
}

/**
 * The `div` keeps each term and its value together as one group, which HTML permits inside a `dl`.
 */
const Tile = ({ label, value, children }: TileProps) => (
  <div>
    <dt>{label}</dt>
    <dd>
      <strong>{value}</strong>
      <small>{children}</small>
    </dd>
  </div>
);

/** The totals of a usage report. */
export function UsageTiles({ report: { total, notBilled } }: { report: UsageReport }) {
  const { t } = useI18n();
  // Formatted once, because the subscription tile shows it both as its value and in the note
  // below.
  const tokens = formatTokenCount(notBilled.tokens);
  return (
    <dl className="usage-tiles">
      <Tile label={t('Токены без кэша')} value={formatTokenCount(total.barTokens)}>
        {total.turns} {formatCountedNoun(total.turns, t('ответов'))}
      </Tile>
      <Tile label={t('Оценка стоимости')} value={costText(total.costUsd, total.isUnpriced)}>
        {t('Если цены известны')}
      </Tile>
      <Tile label={t('К оплате')} value={costText(total.billableUsd, total.isUnpriced)}>
        {notBilled.turns === 0
          ? t('По данным движка')
          : t('Подписка (оценка): {value0} ответов', { value0: notBilled.turns })}
      </Tile>
      <Tile label={t('Подписка')} value={tokens}>
        {t('не тарифицируется ·')} {tokens} {formatCountedNoun(tokens, t('токенов'))}
      </Tile>
    </dl>
  );
}
