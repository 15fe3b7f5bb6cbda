/*
 * Keeps the open state of a menu next to the button that toggles it. `MenuPanel` gets the button
 * as its trigger and asks to be closed through `onClose`; the entries are mounted only while the
 * menu is open.
 */
import { Ellipsis } from 'lucide-react';
import { useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { MenuPanel } from '../../kit/MenuPanel';
import { ProfileEntries } from './ProfileEntries';

interface ProfileViewsButtonProps {
  className: string;
  /** Whether the button shows its label beside the icon. */
  hasLabel?: boolean;
  /**
   * Handed on to the entries, which call it on a click before they open their view.
   */
  onBeforeOpen?: () => void;
}

/** Opens a menu with the `ProfileEntries`, where no other menu contains them. */
export function ProfileViewsButton({ className, hasLabel, onBeforeOpen }: ProfileViewsButtonProps) {
  const { t } = useI18n();
  // Drives both `aria-expanded` and the panel, so the two cannot disagree.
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
        {hasLabel && t('mv4.more')}
      </button>
      {isOpen && (
        <MenuPanel label={t('mv4.more')} trigger={trigger} onClose={() => setIsOpen(false)}>
          <ProfileEntries onBeforeOpen={onBeforeOpen} />
        </MenuPanel>
      )}
    </>
  );
}
