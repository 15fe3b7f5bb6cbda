import { Ellipsis } from 'lucide-react';
import { useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { MenuPanel } from '../../kit/MenuPanel';
import { ProfileEntries } from './ProfileEntries';

interface ProfileViewsButtonProps {
  className: string;
  /** The button shows its name beside the icon. */
  isNamed?: boolean;
  onBeforeOpen?: () => void;
}

/** Opens the menu of the team's views where no other menu holds them. */
export function ProfileViewsButton({ className, isNamed, onBeforeOpen }: ProfileViewsButtonProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <>
      <button
        ref={trigger}
        type="button"
        className={className}
        data-profile-views=""
        aria-label={t('mv4.more')}
        title={t('mv4.more')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Ellipsis aria-hidden="true" />
        {isNamed && t('mv4.more')}
      </button>
      {isOpen && (
        <MenuPanel label={t('mv4.more')} trigger={trigger} onClose={() => setIsOpen(false)}>
          <ProfileEntries onBeforeOpen={onBeforeOpen} />
        </MenuPanel>
      )}
    </>
  );
}
