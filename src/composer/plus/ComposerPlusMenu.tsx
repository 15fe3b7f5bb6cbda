/*
 * Renders the composer's plus button and the menu that it opens. The entries are imported
 * separately and appear once the menu is open and their code has arrived. While it is open,
 * document listeners close it on an outside press or on Escape, and the entries can close it
 * through a callback.
 */
import { Plus } from 'lucide-react';
import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Spinner } from '../../shell/kit/Spinner';
import { useLatePart } from '../popup/useLatePart';
import './ComposerPlusMenu.css';

/**
 * Defined outside the component, so the loader keeps one identity across renders.
 */
const loadEntries = async () => (await import('./PlusMenuEntries')).PlusMenuEntries;

/**
 * Apart from disabled and uploadBusy, these props go unchanged to the entries.
 */
export interface ComposerPlusMenuProps {
  disabled: boolean;
  /**
   * Swaps the icon for a spinner; the button still opens the menu.
   */
  uploadBusy: boolean;
  workUntilDone: boolean;
  onAttach: () => void;
  onCamera: () => void;
  onPhotos: () => void;
  onPaste: () => void;
  onApps?: () => void;
  onSkills?: () => void;
  onToggleWork: () => void;
  onTeach: () => void;
  quota?: ReactNode;
}

/** Everything that can be added to a message or begun from the composer, behind one button. */
export function ComposerPlusMenu({ disabled, uploadBusy, ...entries }: ComposerPlusMenuProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const block = useRef<HTMLDivElement>(null);
  const button = useRef<HTMLButtonElement>(null);
  const Entries = useLatePart(loadEntries, isOpen);

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = (event: PointerEvent) => {
      // The block includes the button. Otherwise pressing it while open would close the menu here,
      // and the click that follows would open it again.
      if (!block.current?.contains(event.target as Node)) setIsOpen(false);
    };
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The window below stays open.
      event.preventDefault();
      // Keeps the key from handlers further along the event's path.
      event.stopPropagation();
      button.current?.focus();
      setIsOpen(false);
    };
    document.addEventListener('pointerdown', closeOutside);
    document.addEventListener('keydown', closeOnEscape);
    return () => {
      document.removeEventListener('pointerdown', closeOutside);
      document.removeEventListener('keydown', closeOnEscape);
    };
  }, [isOpen]);

  return (
    <div ref={block} className="composer-plus">
      <button
        ref={button}
        type="button"
        className={`composer-attach${isOpen ? ' is-open' : ''}`}
        aria-label={t('Добавить к сообщению')}
        title={t('Добавить к сообщению')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        disabled={disabled}
        // Without its keyboard a phone moves the page, and the finger would miss the button.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => setIsOpen(!isOpen)}
      >
        {uploadBusy ? <Spinner /> : <Plus aria-hidden="true" />}
      </button>
      {isOpen && Entries && (
        <Entries
          {...entries}
          onClose={() => {
            // Focus returns to the button before the entries are removed, so keyboard users keep
            // their place.
            button.current?.focus();
            setIsOpen(false);
          }}
        />
      )}
    </div>
  );
}
