import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { BridgeHeaderChip } from './BridgeHeaderChip';
import { UnifiedBridgeCard } from './UnifiedBridgeCard';

const granted = { tccValid: true, accessibility: true, screenRecording: true };
const linked = { status: 'connected', deviceId: 'm', label: 'Study' };

function mockBridge<More extends object = object>(status: object, more = {} as More) {
  const bridge = {
    getStatus: vi.fn().mockResolvedValue(status),
    saveCredential: vi.fn(),
    setPermissions: vi.fn(),
    setKeepAwake: vi.fn(),
    pause: vi.fn(),
    resume: vi.fn(),
    checkTcc: vi.fn().mockResolvedValue(granted),
    ...more,
  };
  vi.stubGlobal('tolvaMacBridge', bridge);
  return bridge;
}

const show = async () => {
  const { container } = render(inWorkspace(<UnifiedBridgeCard />));
  await act(() => vi.advanceTimersByTimeAsync(0));
  return container;
};
const press = async (name: string | RegExp) => {
  fireEvent.click(screen.getByRole('button', { name }));
  await act(() => vi.advanceTimersByTimeAsync(0));
};
const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('open', vi.fn());
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

it('shows nothing in a normal browser, or in an app without the needed functions', async () => {
  expect((await show()).innerHTML).toBe('');
  mockBridge(linked, { checkTcc: undefined });
  expect((await show()).innerHTML).toBe('');
});

it('continues pairing by itself once macOS has granted both permissions', async () => {
  const credential = { hostToken: 'tvh_1', deviceId: 'm', label: 'Study', wsUrl: '' };
  stubFetch({ body: { deviceCode: 'secret', userCode: 'ABCD-1234' } }, { body: credential });
  const bridge = mockBridge({ status: 'disconnected' }, { checkTcc: vi.fn() });
  const container = await show();
  await press('Connect to Tolva Cloud');
  expect(container.querySelector('[data-ub19f-phase=tcc]')).toBeTruthy();

  bridge.checkTcc.mockResolvedValue(granted);
  await advanceTime(1500);
  expect(screen.getByLabelText('Pairing code').textContent).toBe('ABCD-1234');
  bridge.getStatus.mockResolvedValue({ ...linked, paused: true });
  await advanceTime(2000);
  expect(bridge.saveCredential).toHaveBeenCalledWith({ ...credential, wsUrl: null });
  expect(bridge.setPermissions).toHaveBeenCalledWith({ viewEnabled: true, controlEnabled: true });
  expect(bridge.resume).toHaveBeenCalledTimes(1);
  expect(screen.getByText('Study')).toBeTruthy();
});

it('requests no pairing code after the wait for permissions was cancelled', async () => {
  const sent = stubFetch({ body: {} });
  const answers: ((tcc: object) => void)[] = [];
  const checkTcc = () => new Promise((resolve) => answers.push(resolve));
  mockBridge({ status: 'disconnected' }, { checkTcc });
  await show();
  await press('Connect to Tolva Cloud');
  answers[1]?.({});
  await advanceTime(0);
  await advanceTime(1500);
  await press('Cancel');
  answers[2]?.(granted);
  await advanceTime(0);
  expect(answers).toHaveLength(3);
  expect(sent).toEqual([]);
});

it('links a computer that is confirmed after the settings were closed', async () => {
  stubFetch(
    { body: { deviceCode: 'secret', userCode: 'ABCD-1234' } },
    { status: 202 },
    {
      body: { hostToken: 'tvh_1', deviceId: 'm' },
    },
  );
  const bridge = mockBridge({ status: 'disconnected' });
  await show();
  await press('Connect to Tolva Cloud');
  cleanup();
  await advanceTime(4000);
  expect(bridge.saveCredential).toHaveBeenCalledTimes(1);
});

it('removes the computer from the account when the app rejects the credential', async () => {
  const sent = stubFetch(
    { body: { deviceCode: 'secret', userCode: 'ABCD-1234' } },
    { body: { hostToken: 'tvh_1', deviceId: 'm' } },
  );
  mockBridge({ status: 'disconnected' }, { saveCredential: () => Promise.reject(new Error('no')) });
  await show();
  await press('Connect to Tolva Cloud');
  await advanceTime(2000);
  expect(screen.getByRole('alert').textContent).toContain("Couldn't connect the computer");
  expect(sent.at(-1)?.path).toMatch(/devices\/m\/revoke$/);
});

it('replaces the standalone bridge, and does not connect while that is still running', async () => {
  const conflict = { conflict: true, version: '1.4' };
  const needsCode = { ok: false, code: 'pairing_required_before_handoff' };
  const bridge = mockBridge(
    { status: 'conflict', conflict },
    {
      handoffFromStandalone: vi.fn().mockResolvedValue(needsCode),
      startDevicePairing: () => ({ deviceCode: 'secret', userCode: 'ABCD-1234' }),
      pollDevicePairing: vi.fn().mockResolvedValue({ status: 'approved' }),
    },
  );
  await show();
  expect(screen.getByRole('alert').textContent).toContain('standalone Tolva Bridge 1.4.');
  fireEvent.click(screen.getByRole('checkbox'));
  await press('Switch to Tolva.app');
  await advanceTime(2000);
  expect(bridge.pollDevicePairing).toHaveBeenCalledWith(
    expect.objectContaining({ mode: 'handoff', disableStandaloneAutostart: false }),
  );
  expect(screen.getByText(/The old Tolva Bridge is still running/)).toBeTruthy();

  bridge.handoffFromStandalone.mockResolvedValue({ ok: true });
  bridge.getStatus.mockResolvedValue(linked);
  await press('Close the old Bridge and retry');
  expect(screen.getByText('Study')).toBeTruthy();
});

it('shows an error when the account fails to unlink the computer', async () => {
  stubFetch({ status: 500 });
  const bridge = mockBridge(linked);
  await show();
  await press('Unlink');
  await press('Cancel');
  expect(bridge.pause).not.toHaveBeenCalled();
  await press('Unlink');
  await press('Unlink');
  expect(bridge.pause).toHaveBeenCalledWith('user_unlink');
  expect(screen.getByRole('alert').textContent).toContain("Couldn't unlink");
});

it('shows a pause at once, and undoes it when the app refuses', async () => {
  let refuse = () => {};
  const refusal = new Promise((_, reject) => {
    refuse = () => reject(new Error('no'));
  });
  mockBridge(linked, { pause: () => refusal });
  const { container } = render(inWorkspace(<BridgeHeaderChip onOpenSettings={() => {}} />));
  await advanceTime(0);
  const state = () => container.querySelector('[data-ub19f-head]')?.getAttribute('data-ub19f-head');
  await press(/^Pause/);
  expect(state()).toBe('paused');
  refuse();
  await advanceTime(0);
  expect(state()).toBe('cloud');
  expect(document.documentElement.dataset.ub19fPauseMs).toMatch(/^\d+$/);
});
