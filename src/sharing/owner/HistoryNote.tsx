/*
 * Shows one explanation chosen by the form: a locked row if the form is sealed, otherwise the note
 * for the selected history scope. The office remark depends only on the preset, so it can follow
 * either of them.
 */
import { useI18n } from '../../i18n/I18nProvider';
import type { HistoryScope } from '../shareSettings';
import { isSealed, type ShareForm } from './shareForm';
import { LockedRow } from './shareSheetRows';

/**
 * `recent_50` and `full_history` deliberately map to the same note.
 */
const notes: Record<HistoryScope, string> = {
  fresh_only: 'seq73.history_clean_note',
  recent_50: 'seq73.history_with_note',
  profile_only: 'seq73.history_profile_note',
  full_history: 'seq73.history_with_note',
};

/** Explains which of the owner's chats the guests can read. */
export function HistoryNote({ form }: { form: ShareForm }) {
  const { t } = useI18n();
  return (
    <div className="share-history" data-seq73-history="">
      {isSealed(form) ? (
        <div className="rows r18-group__card">
          <LockedRow label={t('seq73.history_clean')} note={t('seq73.history_sealed')} />
        </div>
      ) : (
        <p data-seq73-history-note="">{t(notes[form.history])}</p>
      )}
      {form.preset?.id === 'team_office' && (
        <p data-seq73-office-note="">{t('seq73.history_office_limit')}</p>
      )}
    </div>
  );
}
