import type { CloudAccountSession, Session } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

const product = 'Tolva';

/** How the workspace calls its owner, and the letter in the owner's picture. */
export function ownerLabels(
  session: Session | null,
  cloudSession: CloudAccountSession | null,
): { ownerName: string; ownerInitial: string } {
  const label = session?.kind === 'session' ? session.label : '';
  const initial = [...(cloudSession?.emailMasked ?? (label || product))][0] ?? product[0];
  return {
    ownerName: label || translate('Профиль'),
    ownerInitial: (initial ?? '').toUpperCase(),
  };
}
