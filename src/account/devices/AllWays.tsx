import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';

/** The switches of each way to this computer, and the phones that came by them. What stands there
 * looks for them also while it is closed. */
export function AllWays({ children }: { children: ReactNode }) {
  const { t } = useI18n();
  const [isOpen, setOpen] = useState(false);
  return (
    <div>
      <button
        type="button"
        className="devices__disclosure"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {t('Доступ к этому компьютеру: Wi‑Fi, Tailscale, телефоны')}
        <ChevronDown aria-hidden="true" />
      </button>
      <div className="devices-r17__panel" hidden={!isOpen}>
        {children}
      </div>
    </div>
  );
}
