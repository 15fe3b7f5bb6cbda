import { useI18n } from '../../i18n/I18nProvider';
import './SponsorNote.css';

/** Stands in place of every choice for a bot that answers on somebody else's account. */
export function SponsorNote() {
  const { t } = useI18n();
  return (
    <p className="mv4-note" data-mv4-sponsor-locked="">
      {t('mv4.shared_locked')}
    </p>
  );
}
