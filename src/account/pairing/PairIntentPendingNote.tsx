/*
 * Shows a waiting note whose status role lets screen readers announce it, and exposes the kind of
 * the intent as a data attribute; it neither starts nor changes the pairing.
 */
import { Monitor } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import type { PairIntent } from './pairIntent';
import './PairIntentPendingNote.css';

/** Tells signed-out users that the pairing continues after the sign-in. */
export function PairIntentPendingNote({ intent }: { intent: PairIntent }) {
  const { t } = useI18n();
  return (
    <p className="pair-intent-r15" role="status" data-pair-intent-pending-r15={intent.kind}>
      <Monitor aria-hidden="true" />
      {t('Войдите в Tolva — сразу после этого спросим, подключить ли компьютер из QR-кода.')}
    </p>
  );
}
