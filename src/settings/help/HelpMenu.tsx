/*
 * Draws the round help button, the popover with the help entries and the dialog an entry opens.
 * Whether the menu shows depends on the local press state and the `isWanted` prop together, while
 * `useHelpDialog` holds the dialog. The dialog is rendered beside the popover, not inside it, so
 * it remains when the menu closes.
 */
import { CircleQuestionMark } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { onPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { formatShortcut } from '../../shell/device/formatShortcut';
import { MenuEntry, MenuPanel } from '../../shell/kit/MenuPanel';
import { helpEntries } from './helpEntries';
import { useHelpDialog } from './useHelpDialog';
import './help.css';

interface HelpMenuProps {
  /**
   * Opens the menu from outside, for example with a shortcut that was pressed before the menu had
   * loaded.
   */
  isWanted?: boolean;
  /**
   * Called when the button or the panel closes the menu. An owner that passed `isWanted` must
   * reset it here, or the menu stays open.
   */
  onClose?: () => void;
}

/** The help button in the sidebar, with its menu. */
export function HelpMenu({ isWanted = false, onClose }: HelpMenuProps) {
  const { t } = useI18n();
  const [isPressed, setIsPressed] = useState(false);
  // Either source is enough. With `isPressed` false and `isWanted` true the menu is open, and a
  // click then asks for false, which reaches the owner through `onClose`.
  const isOpen = isPressed || isWanted;
  const setIsOpen = (value: boolean) => {
    setIsPressed(value);
    if (!value) onClose?.();
  };
  const { dialog, open } = useHelpDialog();
  const trigger = useRef<HTMLButtonElement>(null);
  // The shortcuts dialog can be requested while the menu is closed, so the listener belongs to the
  // button, which stays mounted. The function from `onPageEvent` is the effect's cleanup.
  useEffect(
    () =>
      onPageEvent('tolva:open-shortcuts', () => {
        setIsPressed(false);
        open('shortcuts');
      }),
    [open],
  );
  return (
    <div className="help-menu">
      <button
        ref={trigger}
        type="button"
        className="sidebar-circle help-trigger"
        aria-label={t('Помощь')}
        title={t('Помощь')}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <CircleQuestionMark aria-hidden="true" />
      </button>
      {isOpen && (
        <MenuPanel
          className="help-popover"
          label={t('Помощь')}
          trigger={trigger}
          onClose={() => setIsOpen(false)}
        >
          {helpEntries.map(({ id, label, Icon, keys }) => (
            <MenuEntry
              key={id}
              icon={<Icon aria-hidden="true" />}
              label={t(label)}
              end={keys && <kbd>{formatShortcut(keys)}</kbd>}
              dataAttributes={id === 'report' ? { 'data-report-bug-open': 'help' } : undefined}
              onClick={() => open(id)}
            />
          ))}
        </MenuPanel>
      )}
      {dialog}
    </div>
  );
}
