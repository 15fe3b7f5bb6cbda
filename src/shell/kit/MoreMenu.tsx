import { Ellipsis } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { MenuEntry, MenuPanel } from './MenuPanel';
import './MoreMenu.css';

type Marks = Record<`data-${string}`, string>;

export interface MoreMenuItem {
  /** The labels of one menu are distinct. */
  label: string;
  onClick: () => void;
  danger?: boolean;
  isDisabled?: boolean;
  testId?: string;
  /** Data attributes. */
  marks?: Marks;
  icon?: ReactNode;
  /** A key that does the same, shown at the end of the line. */
  shortcut?: string;
}

interface MoreMenuProps {
  label: string;
  items: MoreMenuItem[];
  testId?: string;
  /** Data attributes of the button and of the menu that it opens. */
  triggerMarks?: Marks;
  menuMarks?: Marks;
}

export function MoreMenu({ label, items, testId, triggerMarks, menuMarks }: MoreMenuProps) {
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
        {...triggerMarks}
      >
        <Ellipsis />
      </button>
      {isOpen && (
        <MenuPanel
          className="r20a-more__menu"
          label={label}
          trigger={trigger}
          marks={menuMarks}
          onClose={() => setIsOpen(false)}
        >
          {items.map((item) => (
            <MenuEntry
              key={item.label}
              label={item.label}
              icon={item.icon}
              end={item.shortcut && <kbd>{item.shortcut}</kbd>}
              className={item.danger ? 'is-danger' : ''}
              isDisabled={item.isDisabled}
              marks={{
                ...(item.testId !== undefined && { 'data-r20a-menuitem': item.testId }),
                ...item.marks,
              }}
              onClick={item.onClick}
            />
          ))}
        </MenuPanel>
      )}
    </div>
  );
}
