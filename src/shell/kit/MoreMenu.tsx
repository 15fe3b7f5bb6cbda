import { Ellipsis } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { MenuEntry, MenuPanel } from './MenuPanel';
import './MoreMenu.css';

export interface MoreMenuItem {
  /** The labels of one menu are distinct. */
  label: string;
  onClick: () => void;
  danger?: boolean;
  testId?: string;
  icon?: ReactNode;
  /** A key that does the same, shown at the end of the line. */
  shortcut?: string;
}

interface MoreMenuProps {
  label: string;
  items: MoreMenuItem[];
  testId?: string;
}

export function MoreMenu({ label, items, testId }: MoreMenuProps) {
  const [isOpen, setIsOpen] = useState(false);
  const trigger = useRef<HTMLButtonElement>(null);
  return (
    <div className="r20a-more" data-r20a-more={testId}>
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
          trigger={trigger}
          onClose={() => setIsOpen(false)}
        >
          {items.map((item) => (
            <MenuEntry
              key={item.label}
              label={item.label}
              icon={item.icon}
              end={item.shortcut && <kbd>{item.shortcut}</kbd>}
              className={item.danger ? 'is-danger' : ''}
              marks={item.testId === undefined ? {} : { 'data-r20a-menuitem': item.testId }}
              onClick={item.onClick}
            />
          ))}
        </MenuPanel>
      )}
    </div>
  );
}
