import { ChevronDown } from 'lucide-react';
import type { ReactNode } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { reveal } from '../../shell/kit/reveal';

interface RemoteAccessSectionProps {
  isOpen: boolean;
  onToggle: (isOpen: boolean) => void;
  children: ReactNode;
}

/**
 * The collapsible settings for remote access. The children stay mounted while hidden, because
 * they load the state that the pairing code card needs.
 */
export function RemoteAccessSection({ isOpen, onToggle, children }: RemoteAccessSectionProps) {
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
