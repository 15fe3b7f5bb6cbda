/*
 * Draws the round profile button and keeps two separate states: whether the popover is open and
 * which dialog is shown. A plain click goes to the profile page, while the context menu gesture or
 * its keyboard form toggles the popover. The popover reports a chosen dialog through `setDialog`.
 * The dialogs are rendered here, next to the popover, so they stay on screen after it closes.
 */
import { UserRound } from 'lucide-react';
import { type KeyboardEvent, Suspense, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AccountDialog } from './AccountDialog';
import { ProfilePopover } from './ProfilePopover';

/**
 * The dynamic import lets the changelog load apart from the menu. Until it arrives, the `Suspense`
 * below shows nothing.
 */
const ChangelogModal = lazyNamed(
  () => import('../../settings/help/ChangelogModal'),
  'ChangelogModal',
);

/** Opens the profile. A right click or Shift+F10 opens the account menu. */
export function ProfileMenu() {
  const { t } = useI18n();
  const { navigation, settingsStore } = useWorkspace();
  const [isOpen, setIsOpen] = useState(false);
  const [dialog, setDialog] = useState<'account' | 'changelog' | null>(null);
  // The popover uses this ref twice: to tell clicks on the button from outside clicks, and to give
  // the focus back.
  const button = useRef<HTMLButtonElement>(null);
  const close = () => setIsOpen(false);
  const closeDialog = () => setDialog(null);

  // Loads only on the way from closed to open. Neither request is awaited, so the menu appears at
  // once and closing it requests nothing.
  const toggle = () => {
    if (!isOpen) {
      void settingsStore.loadPlanUsage(false);
      void settingsStore.loadCaps();
    }
    setIsOpen(!isOpen);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'F10' || !event.shiftKey) return;
    // Shift+F10 is also the usual system shortcut for a context menu, which would otherwise open
    // over this one.
    event.preventDefault();
    toggle();
  };
  return (
    <>
      <button
        ref={button}
        type="button"
        className="sidebar-circle"
        data-sidebar-profile-r17d=""
        aria-label={t('Профиль')}
        title={t('Профиль')}
        onClick={() => {
          close();
          navigation.openProfile('profile');
        }}
        onContextMenu={(event) => {
          event.preventDefault();
          toggle();
        }}
        onKeyDown={onKeyDown}
      >
        <UserRound aria-hidden="true" />
      </button>
      {isOpen && <ProfilePopover trigger={button} onClose={close} onDialog={setDialog} />}
      {dialog === 'account' && <AccountDialog onClose={closeDialog} />}
      {dialog === 'changelog' && (
        <Suspense fallback={null}>
          <ChangelogModal onClose={closeDialog} />
        </Suspense>
      )}
    </>
  );
}
