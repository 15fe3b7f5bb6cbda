import { expect, it } from 'vitest';
import { bridgeChipState, bridgePhase, normalizeBridgeStatus } from './bridgeStatus';

const on = { status: 'connected' };

it.each([
  [{ status: 'paused' }, 'disconnected', null],
  [{ status: 'paused', deviceId: 'm' }, 'paused', 'paused'],
  [{ status: 'connecting' }, 'disconnected', null],
  [{ status: 'connecting', deviceId: 'm' }, 'connecting', 'connecting'],
  [{ status: 'revoked' }, 'relink', null],
  [{ ...on, relinkRequired: true }, 'relink', null],
  [{ ...on, conflict: { conflict: true } }, 'conflict', null],
  [on, 'connected', 'cloud'],
  [{ ...on, viewers: '3.7' }, 'connected', 'live'],
  [{ ...on, liveViewers: 'many' }, 'connected', 'cloud'],
  [{ ...on, liveViewers: 0, liveStreaming: true }, 'connected', 'live'],
  [{ ...on, liveViewers: 2, liveMode: 'HANDOVER_REQUESTED' }, 'connected', 'takeover'],
  ['nonsense', 'disconnected', null],
])('reads the bridge status %j as %s with the chip %s', (answer, phase, chip) => {
  const status = normalizeBridgeStatus(answer);
  expect([bridgePhase(status), bridgeChipState(status)]).toEqual([phase, chip]);
});

it('accepts only permissions that macOS has confirmed', () => {
  const tcc = { accessibility: true, screenRecording: true };
  expect(normalizeBridgeStatus({ tcc }).tcc.accessibility).toBe(false);
  expect(normalizeBridgeStatus({ tcc, tccValid: true }).tcc).toEqual(tcc);
});
