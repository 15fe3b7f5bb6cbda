/*
 * Checks that the slot moves on to the next new device once the first has been confirmed or
 * hidden. Both cases start with two new devices and differ only in the button that is clicked.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import type { RequestCore } from '../../engine/client/requestCore';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import type { Device } from '../../engine/records/workspaceTypes';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { NewDeviceCardSlot } from './NewDeviceCard';
import { newDeviceSlots } from './newDeviceSlots';

const laptop = { id: 'laptop', pairingCode: 'AAAA', isNew: true } as Device;
const stranger = { id: 'stranger', pairingCode: 'BBBB', isNew: true } as Device;

// The slot store is shared by the whole module. Without the reset, a device hidden in one test
// would stay hidden in the next.
afterEach(() => {
  cleanup();
  newDeviceSlots.set({ byDevice: {}, dismissed: [] });
});

it.each(['Yes, this was me', 'Hide for now'])(
  'asks about the next device after "%s"',
  async (name) => {
    const { state: engine, set } = fakeEngine({ devices: [laptop, stranger] });
    const api = {} as RequestCore;
    mockEngineCalls(api, { confirmDevice: async () => {} });
    // Stands in for the reload after confirming: the laptop is no longer new. Hiding does not need
    // it.
    const loadSection = async () => set({ devices: [{ ...laptop, isNew: undefined }, stranger] });
    Object.assign(engine, { api, loadSection, setNotice: () => {} });
    render(inWorkspace(<NewDeviceCardSlot slot="chat" priority={1} />, { engine }));
    expect(screen.getByText(/code AAAA/)).toBeTruthy();
    // The async act waits for the promises that the click starts.
    await act(async () => fireEvent.click(screen.getByRole('button', { name })));
    expect(screen.getByText(/code BBBB — was this you/)).toBeTruthy();
  },
);
