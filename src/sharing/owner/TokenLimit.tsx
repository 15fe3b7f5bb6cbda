/*
 * Edits the token limit for guests: an amount, a period and the percentage at which use of the
 * owner's quota stops. The component keeps no state. Each control sends a copy of the limit with
 * one field replaced to onChange, and the parent must pass it back for the change to show. Token
 * count and percentage are derived again on each render.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { TextField } from '../../shell/kit/TextField';
import {
  CAP_PERIODS,
  clampStopPct,
  estimateMessages,
  presetTokens,
  type SponsorLimit,
  STOP_PCT_RANGE,
  sponsorTokenPresets,
} from '../limitSettings';
import { formatTokens } from '../limitTexts';
import { ChoiceRow } from './shareSheetRows';

/**
 * Object.keys() returns plain strings, so the cast restores the key type that the lookup of
 * amounts needs. The order of the keys is the order of the options.
 */
const tokenPresets = Object.keys(sponsorTokenPresets) as (keyof typeof sponsorTokenPresets)[];

interface TokenLimitProps {
  limit: SponsorLimit;
  /**
   * Whether the remaining quota of the owner is known. Without it no part can be reserved for the
   * owner.
   */
  hasQuota: boolean;
  onChange: (limit: SponsorLimit) => void;
}

/**
 * Selects how many tokens of the owner's subscription the guests can use, and which part is
 * reserved for the owner.
 */
export function TokenLimit({ limit, hasQuota, onChange }: TokenLimitProps) {
  const { t } = useI18n();
  // The preset and the typed amount are separate fields, so text typed under 'custom' survives a
  // switch to a fixed amount and back.
  const { preset, customMillions, period } = limit;
  // Null if the limit gives no token count. The hint then disappears, and under 'custom' the field
  // shows an error, but only once it contains more than spaces.
  const tokens = presetTokens(limit);
  // The slider, its spoken value and the note use the clamped number. The limit itself keeps its
  // old value until the slider is moved.
  const stopPct = clampStopPct(limit.stopPct);
  const stopText = t('seq85.stop_value', { value0: stopPct });
  const amounts = tokenPresets.map((id) => ({
    value: id as SponsorLimit['preset'],
    label: formatTokens(sponsorTokenPresets[id]),
    dataAttributes: { 'data-seq85-preset': id },
  }));
  // Kept apart from the amounts because it has no entry in sponsorTokenPresets to format as a
  // label.
  const custom = {
    value: 'custom' as const,
    label: t('seq85.tokens_custom'),
    dataAttributes: { 'data-seq85-preset': 'custom' },
  };
  return (
    <>
      <ChoiceRow
        label={t('seq85.tokens_row')}
        note={
          tokens !== null &&
          t('seq85.tokens_hint', { value0: formatTokens(tokens), value1: estimateMessages(tokens) })
        }
        options={[...amounts, custom]}
        value={preset}
        onChange={(next) => onChange({ ...limit, preset: next })}
        dataAttributes={{ 'data-seq85-limits': 'tokens' }}
      />
      {preset === 'custom' && (
        <div className="share-field">
          <TextField
            label={t('seq85.tokens_custom_label')}
            placeholder={t('seq85.tokens_custom_ph')}
            inputMode="decimal"
            value={customMillions}
            error={customMillions.trim() && tokens === null && t('seq85.tokens_custom_invalid')}
            onChange={({ target }) => onChange({ ...limit, customMillions: target.value })}
            data-seq85-custom=""
          />
        </div>
      )}
      <ChoiceRow
        label={t('Период')}
        options={CAP_PERIODS.map((one) => ({
          value: one,
          label: t(`seq85.period_${one}`),
          dataAttributes: { 'data-seq85-period': one },
        }))}
        value={period}
        onChange={(next) => onChange({ ...limit, period: next })}
      />
      <SettingsRow
        label={`${t('seq85.stop_row')} · ${stopText}`}
        sub={t('seq85.stop_note', { value0: stopPct })}
      />
      <div className="share-field">
        <input
          type="range"
          min={STOP_PCT_RANGE.min}
          max={STOP_PCT_RANGE.max}
          step={5}
          value={stopPct}
          aria-label={t('seq85.stop_row')}
          aria-valuetext={stopText}
          onChange={({ target }) => onChange({ ...limit, stopPct: clampStopPct(target.value) })}
        />
        {!hasQuota && (
          <small>{t('Пока неизвестно, сколько у вас осталось, и ничего не придерживается.')}</small>
        )}
      </div>
    </>
  );
}
