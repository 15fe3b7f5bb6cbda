// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { openBridgeLink, parseBridgeDeepLink, takePendingBridgeCode } from './bridgeDeepLinks';

it.each([
  ['tolva://connect-bridge?code=abcd-1234', 'ABCD-1234'],
  [{ url: 'tolva://connect-bridge?code=abcd1234' }, 'ABCD1234'],
  [{ userCode: ' abcd-1234 ' }, 'ABCD-1234'],
  [{ code: 'abc1234' }, null],
  ['no address', null],
])('reads the pairing code from the link %j', (link, code) => {
  expect(parseBridgeDeepLink(link)).toEqual({ code });
});

it('opens the settings for any link, and remembers the last one for a minute', async () => {
  vi.useFakeTimers();
  const receivedEvents: unknown[] = [];
  const stops = [
    onPageEvent('tolva:open-settings', (detail) => receivedEvents.push(detail)),
    onPageEvent('tolva:r19f-focus-bridge', (detail) => receivedEvents.push(detail)),
  ];
  await openBridgeLink({ code: 'abcd-1234' });
  await openBridgeLink({ code: 'short' });
  await vi.advanceTimersByTimeAsync(60);
  expect(receivedEvents).toEqual([
    { tab: 'computers' },
    { tab: 'computers' },
    { code: 'ABCD-1234' },
    { code: null },
  ]);
  expect(takePendingBridgeCode()).toMatchObject({ code: null });
  expect(takePendingBridgeCode()).toBeNull();
  await openBridgeLink({ code: 'abcd-1234' });
  await vi.advanceTimersByTimeAsync(61_000);
  expect(takePendingBridgeCode()).toBeNull();
  for (const stop of stops) stop();
});
