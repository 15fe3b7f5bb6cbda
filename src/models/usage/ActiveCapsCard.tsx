/*
 * Lists the spending limits that the engine tracks, each with its scope, its amount and the share
 * already used. The limits come from the settings store and the bot names from the engine store,
 * so a change in either one updates the rows. Without limits the card renders nothing.
 */
import type { UsageCap } from '../../engine/records/providerTypes';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { UsageBar } from './UsageBar';
import { formatSpendUsd, formatTokenCount } from './usageFormats';

/**
 * The order matters: a limit that is reached is red even if its warning flag is set too.
 */
const getTone = ({ reached, warn }: UsageCap) => {
  if (reached) return 'danger';
  return warn ? 'warning' : 'success';
};

/** Shows how much of each spending limit is used. */
export function ActiveCapsCard() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Caps that are not loaded yet and an empty list end the same way, at the early return below.
  const caps = useStore(settingsStore, (state) => state.caps?.caps);
  const bots = useStore(engine, (state) => state.bots);
  if (!caps?.length) return null;

  // A bot that is not in the list, for example because the bots are not loaded, gets a general
  // name instead of an empty title.
  const getScopeName = ({ scope, botId }: UsageCap) =>
    scope === 'server' ? t('Весь Tolva') : (bots.find(({ id }) => id === botId)?.name ?? t('Бот'));
  const formatCap = ({ period, unit, limit, resetsAt }: UsageCap) => {
    const amount =
      unit === 'usd'
        ? formatSpendUsd(limit)
        : t('{value0} токенов', { value0: formatTokenCount(limit) });
    // A reset time of 0 means that there is none to show, so the text ends after the amount.
    const reset = resetsAt > 0 ? ` ${t('· сброс')} ${formatDateTime(resetsAt)}` : '';
    return `${period === 'day' ? t('День') : t('Месяц')} · ${amount}${reset}`;
  };
  return (
    <section className="settings-card">
      <header className="settings-card__head">
        <span className="eyebrow">{t('Сейчас')}</span>
        <h3>{t('Использование заданных лимитов')}</h3>
      </header>
      <ul className="rows rows--plain">
        {caps.map((cap) => (
          <Row
            key={cap.id}
            as="li"
            isMultiline
            title={<strong>{getScopeName(cap)}</strong>}
            note={formatCap(cap)}
            end={<Pill tone={getTone(cap)}>{Math.round(cap.percent)}%</Pill>}
          >
            <UsageBar percent={cap.percent} />
          </Row>
        ))}
      </ul>
    </section>
  );
}
