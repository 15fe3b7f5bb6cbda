/*
 * Offers the possible lifetimes of an invite link as one segmented control, whose value the parent
 * holds.
 */
import type { RoomInviteTtl } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Segmented } from '../../../shell/kit/Segmented';

/**
 * Each entry is also the end of a translation key, such as r20a.ttl_7d, so a new one needs its own
 * text.
 */
const lifetimes: readonly RoomInviteTtl[] = ['24h', '7d', '30d'];

interface LifetimeChoiceProps {
  value: RoomInviteTtl;
  onChange: (ttl: RoomInviteTtl) => void;
}

/** How long an invite link is valid. */
export function LifetimeChoice({ value, onChange }: LifetimeChoiceProps) {
  const { t } = useI18n();
  return (
    <Segmented
      label={t('r20a.links')}
      options={lifetimes.map((ttl) => ({ value: ttl, label: t(`r20a.ttl_${ttl}`) }))}
      value={value}
      onChange={onChange}
    />
  );
}
