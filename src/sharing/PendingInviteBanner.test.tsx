/*
 * Checks the two ways to get rid of the invite banner against the stored invite. "Later" hides
 * only the mounted banner, while "Remove invite" also clears the storage.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, it } from 'vitest';
import { I18nProvider } from '../i18n/I18nProvider';
import { rememberInviteToken, usePendingInvite } from '../shell/device/pendingInvites';
import { PendingInviteBanner } from './PendingInviteBanner';

/**
 * Reads the invite through the hook, so the banner disappears once the invite is cleared. The
 * fixed error turns the continue button into "Retry".
 */
function Banner() {
  const invite = usePendingInvite();
  return invite && <PendingInviteBanner invite={invite} onContinue={() => {}} error="No." />;
}

const show = (node: React.ReactNode) => render(<I18nProvider>{node}</I18nProvider>);

it('keeps a pending invite after "Later", and deletes it with "Remove invite"', () => {
  rememberInviteToken('bot-token');
  const { unmount } = show(<Banner />);
  expect(screen.getByRole('button', { name: 'Retry' })).toBeTruthy();
  fireEvent.click(screen.getByRole('button', { name: 'Later' }));
  expect(screen.queryByRole('region')).toBeNull();
  // Unmounting drops the dismissed flag, so the second render shows the banner again from the
  // stored invite.
  unmount();
  show(<Banner />);
  fireEvent.click(screen.getByRole('button', { name: 'Remove invite' }));
  expect(screen.queryByRole('region')).toBeNull();
  expect(localStorage.getItem('tolva_pending_invite_v1')).toBeNull();
});
