import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

/** Shown if the model does not respond and belongs to the person who shared the bot. */
export function SponsorErrorNote() {
  const { t } = useI18n();
  const { readiness } = useChat();
  const name = useStore(readiness, (state) => state.sponsorName);
  const provider = useStore(readiness, (state) => state.sponsorProvider);
  return (
    <>
      <strong>{t('iux.sponsor_model_down')}</strong>
      <p>{t('iux.sponsor_model_hint', { value0: name ?? t('iux.provider_sponsor') })}</p>
      {provider && <small data-iux-sponsor-model>{provider}</small>}
    </>
  );
}
