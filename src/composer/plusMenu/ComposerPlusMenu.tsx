/*
 * Shows the plus button and, while it is open, the menu behind it. The open state lives here, but
 * the choices do not: the parent owns values such as workUntilDone and gets told through
 * callbacks. The entries are loaded as a separate module when first needed, so there can be a
 * short time in which the button is marked as expanded and no menu is rendered yet.
 */
import { Plus } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { Spinner } from '../../shell/kit/Spinner';
import { useOutsideClick } from '../../shell/kit/useOutsideClick';
import { useLazyComponent } from '../suggestions/useLazyComponent';
import './ComposerPlusMenu.css';

/**
 * Defined outside the component so that its identity stays the same between renders. It unwraps
 * the named export, because import() resolves to the whole module.
 */
const loadEntries = async () => (await import('./PlusMenuEntries')).PlusMenuEntries;

export interface ComposerPlusMenuProps {
  disabled: boolean;
  uploadBusy: boolean;
  workUntilDone: boolean;
  onAttach: () => void;
  onCamera: () => void;
  onPhotos: () => void;
  onPaste: () => void;
  /**
   * Leaving out onApps or onSkills removes the matching entry instead of disabling it.
   */
  onApps?: () => void;
  onSkills?: () => void;
  onToggleWork: () => void;
  onTeach: () => void;
  quota?: ReactNode;
}

/** The menu behind the plus button: attachments, apps, skills and options for the next message. */
export function ComposerPlusMenu({ disabled, uploadBusy, ...entries }: ComposerPlusMenuProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const container = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const Entries = useLazyComponent(loadEntries, isOpen);

  // The focus check has to run while the entries are still mounted. Once a focused entry is
  // removed, the browser falls back to the body, which the container does not contain. Focus that
  // is already elsewhere, say in another field, is left there.
  const close = () => {
    if (container.current?.contains(document.activeElement)) button.current?.focus();
    setIsOpen(false);
  };
  // The container holds the button as well as the menu, so a press on the button is not outside
  // and its own click handler does the toggling.
  useOutsideClick(isOpen, container, close);

  return (
    <div ref={container} className="composer-plus">
      <button
        ref={button}
        type="button"
        className={`composer-attach${isOpen ? ' is-open' : ''}`}
        aria-label={t('Добавить к сообщению')}
        title={t('Добавить к сообщению')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        disabled={disabled}
        onMouseDown={preventFocusLoss}
        onClick={() => setIsOpen(!isOpen)}
      >
        {uploadBusy ? <Spinner /> : <Plus aria-hidden="true" />}
      </button>
      {isOpen && Entries && <Entries {...entries} onClose={close} />}
    </div>
  );
}
