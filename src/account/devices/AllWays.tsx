import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { reveal } from '../../shell/kit/reveal';

interface AllWaysProps {
  isOpen: boolean;
  onToggle: (isOpen: boolean) => void;
  children: ReactNode;
}

/** The switches of each way to this computer, and the phones that came by them. What stands there
 * looks for them also while it is closed. */
export function AllWays({ isOpen, onToggle, children }: AllWaysProps) {
  const { t } = useI18n();
  return (
    <div>
      <button
        type="button"
        className="devices__disclosure"
        aria-expanded={isOpen}
        onClick={() => onToggle(!isOpen)}
      >
        {t('Доступ к этому компьютеру: Wi‑Fi, Tailscale, телефоны')}
        <ChevronDown aria-hidden="true" />
      </button>
      <div ref={isOpen ? reveal : undefined} className="devices-r17__panel" hidden={!isOpen}>
        {children}
      </div>
    </div>
  );
}
