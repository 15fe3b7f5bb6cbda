/*
 * Shows a banner that leads to the plan settings while the caller asks for it, a cloud address is
 * configured and the user hasn't hidden it. A click on the cloud button passes through tab storage
 * and a page event, so the banner needs no direct link to the settings.
 */
import { CloudOff, X } from 'lucide-react';
import { useState } from 'react';
import { cloudOrigins } from '../../../engine/client/addresses';
import { tabStorage } from '../../../engine/deviceStorage';
import { emitPageEvent } from '../../../engine/pageEvents';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { saveOfflineBannerSource } from './waitlist';
import './upgrades.css';

const HIDDEN_KEY = 'tolva-566-offline-banner';

const cloudLinkText = '→ Tolva Cloud';

/** Offers cloud bots, which keep running while the engine's computer is off. */
export function OfflineUpgradeBanner({ show }: { show: boolean }) {
  const { t } = useI18n();
  // Storage is read once per mount; after that the state decides.
  const [isHidden, setIsHidden] = useState(() => tabStorage.read(HIDDEN_KEY) === '1');
  if (!show || isHidden || cloudOrigins().length === 0) return null;
  const openPlans = () => {
    // The source is stored before the settings open, so that a later waitlist request can report
    // the banner as its origin.
    saveOfflineBannerSource();
    emitPageEvent('tolva:open-settings', { tab: 'plan' });
  };
  const hide = () => {
    // The stored mark keeps the banner hidden after a new mount, and the state removes it at once.
    tabStorage.write(HIDDEN_KEY, '1');
    setIsHidden(true);
  };
  return (
    <div className="offline-upgrade566 chat-banner" role="status">
      <CloudOff aria-hidden="true" />
      <span className="chat-banner__text">
        {t('Хотите, чтобы боты работали 24/7 без включённого компьютера?')}
      </span>
      <Button size="sm" onClick={openPlans}>
        {cloudLinkText}
      </Button>
      <IconButton label={t('Скрыть')} onClick={hide}>
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
}
