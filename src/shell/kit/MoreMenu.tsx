import { Ellipsis } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { type MenuItem, MenuPanel } from './MenuPanel';
import './MoreMenu.css';

/** The labels of one menu are distinct. */
export type MoreMenuItem = MenuItem;

interface MoreMenuProps {
  label: string;
  items: MoreMenuItem[];
  testId?: string;
}

export function MoreMenu({ label, items, testId }: MoreMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  const block = useRef<HTMLDivElement>(null);
  const trigger = useRef<HTMLButtonElement>(null);

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = (event: PointerEvent) => {
      if (!block.current?.contains(event.target as Node)) setIsOpen(false);
    };
    const closeOnEscape = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      // The window below stays open.
      event.preventDefault();
      event.stopPropagation();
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
    <div ref={block} className="r20a-more" data-r20a-more={testId}>
      <button
        ref={trigger}
        type="button"
        className="r20a-iconbtn"
        aria-label={label}
        title={label}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Ellipsis />
      </button>
      {isOpen && (
        <MenuPanel
          className="r20a-more__menu"
          label={label}
          items={items}
          anchor={trigger}
          onClose={() => setIsOpen(false)}
        />
      )}
    </div>
  );
}
