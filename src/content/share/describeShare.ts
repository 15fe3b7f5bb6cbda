import { formatTime } from '../../i18n/formatTime';
import { translate } from '../../i18n/translate';
import { brandNames, type CanvasShareRecord, type CanvasShareStatus } from './records';

const formatExpiry = (time: number): string =>
  formatTime(time, { day: '2-digit', month: 'short', hour: '2-digit', minute: '2-digit' });

/** What a visitor of an open link meets, and until when. */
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

/** The key of the text that says why a link no longer opens. */
export function shareState({ status, revoked }: CanvasShareRecord): string {
  if (status === 'missing') return 'нет на сервере';
  return status === 'revoked' || revoked ? 'отозвана' : 'срок истёк';
}
