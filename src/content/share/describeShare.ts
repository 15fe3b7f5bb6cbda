import { formatTime } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';
import { brandNames, type CanvasShareRecord, type CanvasShareStatus } from './shareRecords';

const formatExpiry = (time: number): string =>
  formatTime(time, { day: '2-digit', month: 'short', hour: '2-digit', minute: '2-digit' });

/** Describes an active link: version, expiry, PIN and branding. */
export function describeShare(share: CanvasShareRecord | CanvasShareStatus): string {
  const { expiresAt, hasPin, brandMode } = share;
  return [
    'version' in share && `v${share.version}`,
    expiresAt !== null && translate('до {value0}', { value0: formatExpiry(expiresAt) }),
    hasPin && 'PIN',
    brandNames[brandMode ?? 'tolva'] ?? brandNames.tolva,
  ]
    .filter(Boolean)
    .join(' · ');
}

/** Returns the translation key for the reason why a link is inactive. */
export function getInactiveReason({ status, revoked }: CanvasShareRecord): string {
  if (status === 'missing') return 'нет на сервере';
  return status === 'revoked' || revoked ? 'отозвана' : 'срок истёк';
}
