/*
 * Shows a button that opens a menu of export formats and reports the chosen one to `onExport`.
 * While the menu is open, an effect listens on the document and the window for everything that
 * should close it. Escape and a choice return the focus to the button, while a press outside or a
 * loss of window focus leaves it alone.
 */
import { FileOutput } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { handleMenuKey } from '../../../shell/kit/menuKeys';
import { useBack } from '../../../shell/kit/useBack';
import '../../../shell/kit/MenuPanel.css';
import type { ExportKind } from './panelContext';

interface ExportMenuProps {
  onExport: (kind: ExportKind) => void;
  /**
   * Only adds a dot to the button; the menu can still be opened.
   */
  busy: boolean;
}

export function ExportMenu({ onExport, busy }: ExportMenuProps) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const block = useRef<HTMLDivElement>(null);
  const menu = useRef<HTMLDivElement>(null);
  // There is something for the back action to close only while the menu is open.
  useBack(isOpen ? () => setIsOpen(false) : null);

  useEffect(() => {
    if (!isOpen) return;
    // The items have `tabIndex={-1}`, so the Tab key skips them, but they can still be focused
    // from code. This puts the focus where `handleMenuKey` receives the keys.
    menu.current?.querySelector('button')?.focus();
    const close = () => setIsOpen(false);
    const closeOutside = ({ target }: PointerEvent) => {
      // `block` includes the button. If a press on it counted as outside, the menu would close on
      // `pointerdown` and the click that follows would open it again.
      if (!block.current?.contains(target as Node)) close();
    };
    const closeOnEscape = (event: globalThis.KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // Escape closes only the menu, not the canvas.
      event.preventDefault();
      event.stopPropagation();
      close();
      // The first button in the block is the one that opens the menu, because it stands before the
      // items.
      block.current?.querySelector('button')?.focus();
    };
    // Escape is caught in the capture phase on the window, before handlers on elements inside the
    // page see it.
    document.addEventListener('pointerdown', closeOutside);
    window.addEventListener('keydown', closeOnEscape, true);
    // A click inside the preview's iframe is only visible here as a `blur` event of the window.
    window.addEventListener('blur', close);
    return () => {
      document.removeEventListener('pointerdown', closeOutside);
      // The `true` must match the registration, otherwise the listener would stay attached.
      window.removeEventListener('keydown', closeOnEscape, true);
      window.removeEventListener('blur', close);
    };
  }, [isOpen]);

  // `as const` keeps each `kind` a literal type, as `onExport` requires.
  const choices = [
    { kind: 'png', name: 'PNG', note: t('Картинка превью') },
    { kind: 'pdf', name: 'PDF', note: t('Чистая печать, без кнопок') },
    { kind: 'html', name: t('Офлайн .html'), note: t('Один файл, открывается без интернета') },
  ] as const;
  return (
    <div ref={block} className="canvas-seq77__export">
      <IconButton
        label={t('Экспорт')}
        className="canvas-seq70__icon canvas-seq77__export-btn"
        data-canvas-export-seq77=""
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <FileOutput aria-hidden />
        {busy && <span className="canvas-seq77__dot" />}
      </IconButton>
      {isOpen && (
        <div
          ref={menu}
          className="canvas-seq77__menu menu"
          role="menu"
          aria-label={t('Экспорт')}
          data-canvas-export-menu-seq77=""
          tabIndex={-1}
          onKeyDown={(event) => handleMenuKey(event, () => setIsOpen(false))}
        >
          {choices.map(({ kind, name, note }) => (
            <button
              key={kind}
              type="button"
              role="menuitem"
              className="menu__item"
              tabIndex={-1}
              data-canvas-export-item-seq77={kind}
              onClick={() => {
                setIsOpen(false);
                // The clicked item disappears with the menu, so the focus is moved first and is
                // not lost.
                block.current?.querySelector('button')?.focus();
                onExport(kind);
              }}
            >
              <span className="menu__label">
                {name}
                <small>{note}</small>
              </span>
            </button>
          ))}
        </div>
      )}
    </div>
  );
}
