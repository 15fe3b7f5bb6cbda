// @vitest-environment jsdom
import { act } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { saveAppState } from '../appState';
import { showCanvas } from './showCanvas';

beforeEach(() => {
  vi.useFakeTimers();
  saveAppState({ authPhase: 'connected', bots: [], botId: null, threadId: null });
});

const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

it('returns from a room to the chat before opening a canvas', async () => {
  const receivedEvents: unknown[] = [];
  const stops = [
    onPageEvent('tolva:tma73-select-bot', (detail) => receivedEvents.push(detail)),
    onPageEvent('tolva:canvas-open-seq70', (detail) => receivedEvents.push(detail)),
  ];
  saveAppState({ authPhase: 'connected', bots: [], botId: 'b', threadId: 't' });
  const canvas = { kind: 'html', code: '<p>' } as const;
  showCanvas(canvas);
  await advanceTime(300);
  expect(receivedEvents).toEqual([{ botId: 'b', threadId: 't' }]);
  // Simulates a slow phone.
  await advanceTime(6000);
  const stage = document.createElement('div');
  stage.setAttribute('data-split-stage-seq70', 'single');
  document.body.append(stage);
  await advanceTime(0);
  expect(receivedEvents.slice(1)).toEqual([canvas]);
  showCanvas(canvas);
  expect(receivedEvents.slice(1)).toEqual([canvas, canvas]);
  for (const stop of stops) stop();
});
