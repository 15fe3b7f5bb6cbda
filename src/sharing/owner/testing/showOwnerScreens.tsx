/*
 * Shows the owner's share screens in tests on a fake engine. A test file calls `prepareOwnerTests`
 * once to register the hooks, then each test renders with `show` or `openSheet` and clicks with
 * `press`. All of them wait inside `act`, so callers must await them.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, vi } from 'vitest';
import { SharingApi } from '../../../engine/endpoints/sharing';
import { normalizeLease } from '../../../engine/records/lease';
import { normalizeInstances } from '../../../engine/records/provider';
import type { Session } from '../../../engine/records/types';
import { makeBot } from '../../../shell/engineState/testEngine';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../../shell/stores/testing/fakes';
import { SharingToastHost } from '../../SharingToastHost';
import { clearPublication } from '../publication';
import { ShareBotSheet } from '../ShareBotSheet';

const instances = normalizeInstances({
  instances: [
    {
      instanceId: 'maker',
      displayName: 'Maker',
      access: 'custom',
      snapshot: { state: 'available' },
      models: { default: 'small', options: [{ id: 'small', label: 'Small' }] },
    },
  ],
});

/** Prepares the tests of a file that shows these screens. */
export function prepareOwnerTests(): void {
  beforeEach(() => {
    // Replaces the whole `navigator`, so the clipboard is all that the screens find on it.
    vi.stubGlobal('navigator', { clipboard: { writeText: vi.fn(async () => {}) } });
    // The subscription request fails by default; a test that needs subscriptions must mock it
    // again.
    vi.spyOn(SharingApi, 'sponsorSubscriptions').mockRejectedValue(new Error('away'));
  });

  afterEach(() => {
    cleanup();
    clearPublication();
    // Restoring mocks does not undo stubbed globals, hence the separate call below.
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });
}

interface Shown {
  isLent?: boolean;
  session?: Session;
}

export async function show(element: React.ReactElement, { isLent, ...values }: Shown = {}) {
  const bot = makeBot('a', { name: 'Mira', ...(isLent && { shared: normalizeLease({}) }) });
  // The remaining values are spread last, so a given session replaces that of the fake engine.
  const engine = fakeEngine({
    bots: [bot],
    allBots: [bot],
    selectedBot: bot,
    instances,
    ...values,
  });
  Object.assign(engine.state, { loadSection: vi.fn(async () => {}) });
  render(
    inWorkspace(
      <>
        {element}
        <SharingToastHost />
      </>,
      { engine: engine.state },
    ),
  );
  // Lets promises started by the first render settle, such as the rejected subscription request.
  await act(async () => {});
}
export const press = (name: string | RegExp, role = 'button') =>
  act(async () => {
    fireEvent.click(screen.getByRole(role, { name }));
  });

export const openSheet = async (isLent = false) => {
  // The bot id must match the one that `show` creates.
  await show(<ShareBotSheet request={{ view: 'share', botId: 'a' }} onClose={vi.fn()} />, {
    isLent,
  });
};
