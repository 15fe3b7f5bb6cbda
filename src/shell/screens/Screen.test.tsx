/*
 * Drives `Screen` through loading, failure, crash and early events, with small components in place
 * of the real screens. Each test puts its own loader into the shared `screens` registry before it
 * renders, because the loader is looked up when the screen's effect runs. `Screen.tsx` remembers
 * loaded components by name for as long as the module lives, so each test needs a name that no
 * other test has loaded.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { I18nProvider } from '../../i18n/I18nProvider';
import * as loadTexts from '../../i18n/loadTexts';
import { Screen } from './Screen';
import { screens } from './screenRegistry';
import { restoreScreens } from './testing/restoreScreens';

beforeEach(() => vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => {
  cleanup();
  restoreScreens();
});

function CodePage({ userCode }: { userCode: string | null }) {
  return <p>code {userCode}</p>;
}

const Inbox = () => <p>inbox</p>;

/**
 * Stays outside the test because the list is an effect dependency: a new array on each render
 * would subscribe again.
 */
const events = ['tolva:open-shortcuts'] as const;
const opened = vi.fn();
/**
 * Listens only from its own effect. React runs a child's effects before its parent's, so this
 * listener exists when `Screen` sends the early event again.
 */
function Report() {
  useEffect(() => {
    const open = (event: Event) => opened((event as CustomEvent).detail);
    window.addEventListener('tolva:open-shortcuts', open);
    return () => window.removeEventListener('tolva:open-shortcuts', open);
  }, []);
  return null;
}

let isBroken = true;
function LiveScreen() {
  if (isBroken) throw new Error('broken');
  return <p>live</p>;
}

it('shows an error when a screen fails to load, and loads it again on "Retry"', async () => {
  let hasNetwork = false;
  const load = async () => {
    if (!hasNetwork) throw new Error('offline');
    return { PairMacPage: CodePage };
  };
  Object.assign(screens, { PairMacPage: load });
  render(
    <I18nProvider>
      <Screen name="PairMacPage" props={{ userCode: 'ABCD' }} />
    </I18nProvider>,
  );
  const retry = await screen.findByRole('button', { name: 'Retry' });
  hasNetwork = true;
  fireEvent.click(retry);
  expect(await screen.findByText('code ABCD')).toBeTruthy();
});

it('shows no screen before its texts have loaded', async () => {
  let endLoading = () => {};
  const texts = new Promise<void>((resolve) => (endLoading = resolve));
  vi.spyOn(loadTexts, 'loadAllTexts').mockReturnValue(texts);
  Object.assign(screens, { MobileInbox: async () => ({ MobileInbox: Inbox }) });
  render(
    <I18nProvider>
      <Screen name="MobileInbox" />
    </I18nProvider>,
  );
  // A full timer turn lets the screen's own loader settle, so only the pending texts can still
  // hold it back.
  await act(() => new Promise((resolve) => setTimeout(resolve)));
  expect(screen.queryByText('inbox')).toBeNull();
  endLoading();
  expect(await screen.findByText('inbox')).toBeTruthy();
});

it('keeps the workspace usable when a screen crashes', async () => {
  const onClose = vi.fn();
  Object.assign(screens, { LiveScreenModal: async () => ({ LiveScreenModal: LiveScreen }) });
  render(
    <I18nProvider>
      <p>workspace</p>
      <Screen
        name="LiveScreenModal"
        as="window"
        onClose={onClose}
        props={{ sessionId: 'primary', onClose }}
      />
    </I18nProvider>,
  );
  fireEvent.click(await screen.findByRole('button', { name: 'Close window' }));
  expect(onClose).toHaveBeenCalledOnce();
  expect(screen.getByText('workspace')).toBeTruthy();
  isBroken = false;
  // The retry raises `attempt`, which is part of the boundary's key. A new boundary then renders
  // the component that is already loaded, without calling its loader again.
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }));
  expect(await screen.findByText('live')).toBeTruthy();
});

it('delivers an event to its screen after the screen has loaded', async () => {
  const load = vi.fn(async () => ({ BugReportHost: Report }));
  Object.assign(screens, { BugReportHost: load });
  render(
    <I18nProvider>
      <Screen name="BugReportHost" as="background" opensOn={events} props={{ enabled: true }} />
    </I18nProvider>,
  );
  expect(load).not.toHaveBeenCalled();
  // The request ends the wait for the first screen and starts the load at once.
  fireEvent(window, new CustomEvent('tolva:open-shortcuts', { detail: 'early' }));
  await vi.waitFor(() => expect(opened.mock.calls).toEqual([['early']]));
});
