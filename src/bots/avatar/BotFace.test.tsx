/*
 * Tests the bot picture through the data attributes of the rendered element, in both the modern
 * and the classic interface. The tests choose the pack and the interface through localStorage
 * before they render, and find the picture by the test id built from the bot id 'scout'.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { makeBot, makeThread } from '../../shell/engineState/testEngine';
import { BotFace } from './BotFace';
import { saveMascotLook } from './looks/lookStore';

beforeEach(() => localStorage.clear());
// One test installs fake timers, so the real ones are restored here even if that test fails
// halfway.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * Queries the document anew at each call, so an assertion after a rerender never reads a stale
 * element.
 */
const face = () => document.querySelector<HTMLElement>('[data-testid="mascot-scout"]');

it('works, is done for a moment, and rests', () => {
  vi.useFakeTimers();
  const bot = (busy: boolean) => makeBot('scout', { tasks: [makeThread('t1', { busy })] });
  const { rerender } = render(<BotFace bot={bot(true)} size={36} />);
  expect(face()?.dataset.state).toBe('working');
  rerender(<BotFace bot={bot(false)} size={36} />);
  expect(face()?.dataset.state).toBe('done');
  // Work that starts again during the 'done' moment must replace it at once. The second finish
  // then starts a new moment, which 1800 ms of fake time brings to an end.
  rerender(<BotFace bot={bot(true)} size={36} />);
  expect(face()?.dataset.state).toBe('working');
  rerender(<BotFace bot={bot(false)} size={36} />);
  act(() => vi.advanceTimersByTime(1800));
  expect(face()?.dataset.state).toBe('idle');
});

it('says that a bot waits for the user before it says that it works', () => {
  const tasks = [makeThread('t1', { busy: true }), makeThread('t2', { waiting: true })];
  render(<BotFace bot={makeBot('scout', { tasks })} size={36} />);
  expect(face()?.dataset.state).toBe('approval');
});

// The portrait pack stays selected throughout. The lion still appears, because a custom picture
// takes precedence over the pack.
it('shows a new look at once, whatever the pack', () => {
  localStorage.setItem('tolva-r18-mascot-pack', 'portraits');
  render(<BotFace bot={makeBot('scout')} />);
  expect(face()?.querySelector('img')?.getAttribute('src')).toMatch(/^\/avatars\/portraits\//);
  act(() => {
    saveMascotLook('scout', {
      face: 'cat',
      color: 'red',
      custom: { kind: 'lion', id: 'lion-rose' },
    });
  });
  expect(face()?.dataset).toMatchObject({ r18Custom: 'lion', r19Lion: 'lion-rose' });
});

it('is the bot’s own eye in the classic interface', () => {
  localStorage.setItem('tolva-r18-ui', 'classic');
  render(<BotFace bot={makeBot('scout', { color: 'coral' })} />);
  const eye = document.querySelector<HTMLElement>('[data-testid="lumi-scout"]');
  expect(eye?.dataset).toMatchObject({ seed: 'scout', family: 'ember' });
});
