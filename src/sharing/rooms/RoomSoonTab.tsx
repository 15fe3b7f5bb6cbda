import { Files, SquareKanban } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';

/** A placeholder for a tab that is not available yet. */
export function RoomSoonTab({ kind }: { kind: 'files' | 'board' }) {
  const { t } = useI18n();
  const Icon = kind === 'files' ? Files : SquareKanban;
  return (
    <EmptyState icon={<Icon />} title={t('r20a.soon_badge')} description={t(`r20a.${kind}_soon`)} />
  );
}
