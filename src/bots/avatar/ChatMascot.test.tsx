/*
 * Tests the chat avatar in both interfaces. The modern one is rendered without a workspace and
 * checked through the mascot's data attributes. The classic one needs a workspace around it and an
 * extra wait, because its eye component arrives through a dynamic import. Pack and interface are
 * set in localStorage before rendering.
 */
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { Bot } from '../../engine/records/types';
import { makeBot, makeThread } from '../../shell/engineState/testEngine';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { fakeEngine } from '../../shell/stores/testing/fakes';
import { generateEye } from '../eye/model/generateEye';
import { ChatMascot } from './ChatMascot';
import { saveMascotLook } from './looks/lookStore';

// The eye component loads when the first eye is rendered.
const waitForEye = () => act(() => import('./BotEye').then(() => {}));

// The modern interface and the 'zoo' pack are what the tests expect with empty storage, so a
// choice left by an earlier test would change the result.
beforeEach(() => localStorage.clear());
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const face = () => document.querySelector<HTMLElement>('[data-testid="mascot-scout"]');

it('changes from working to done, and after a moment to idle', () => {
  vi.useFakeTimers();
  // Both versions have the same bot and task ids, so a rerender looks like one task that starts or
  // stops.
  const bot = (busy: boolean) => makeBot('scout', { tasks: [makeThread('t1', { busy })] });
  const { rerender } = render(<ChatMascot bot={bot(true)} size={36} />);
  expect(face()?.dataset.state).toBe('working');
  rerender(<ChatMascot bot={bot(false)} size={36} />);
  expect(face()?.dataset.state).toBe('done');
  rerender(<ChatMascot bot={bot(true)} size={36} />);
  expect(face()?.dataset.state).toBe('working');
  rerender(<ChatMascot bot={bot(false)} size={36} />);
  // The timer's state update has to run inside act, so that React has rendered 'idle' before the
  // assertion.
  act(() => vi.advanceTimersByTime(1800));
  expect(face()?.dataset.state).toBe('idle');
});

// At 18 pixels the face must still have its eyes and the "!" badge, so neither may be dropped for
// small sizes.
it('uses the animal pack until another one is selected, also at a small size', () => {
  const tasks = [makeThread('t1', { waiting: true })];
  render(<ChatMascot bot={makeBot('scout', { tasks })} size={18} />);
  expect(face()?.dataset).toMatchObject({ r18Pack: 'zoo', state: 'approval' });
  expect(face()?.querySelector('.r18-eyes')).not.toBeNull();
  expect(face()?.querySelector('.r18-mascot-badge')?.textContent).toBe('!');
});

// Two tasks disagree here: one is busy and the other waits for the user. The waiting one must win,
// although it comes second.
it('shows that a bot waits for approval rather than that it works', () => {
  const tasks = [makeThread('t1', { busy: true }), makeThread('t2', { waiting: true })];
  render(<ChatMascot bot={makeBot('scout', { tasks })} size={36} />);
  expect(face()?.dataset.state).toBe('approval');
});

it('shows a changed look at once, whatever pack is selected', () => {
  localStorage.setItem('tolva-r18-mascot-pack', 'portraits');
  render(<ChatMascot bot={makeBot('scout')} />);
  expect(face()?.querySelector('img')?.getAttribute('src')).toMatch(/^\/avatars\/portraits\//);
  // Saves the look from outside the component, without a rerender by the test. The new picture can
  // appear only if the component is subscribed to the look store.
  act(() => {
    saveMascotLook('scout', {
      face: 'cat',
      color: 'red',
      custom: { kind: 'lion', id: 'lion-rose' },
    });
  });
  expect(face()?.dataset).toMatchObject({ r18Custom: 'lion', r19Lion: 'lion-rose' });
});

/**
 * Classic eyes carry a different test id prefix from the modern mascots, so finding one also
 * proves which interface was rendered.
 */
const eye = (id: string) => document.querySelector<HTMLElement>(`[data-testid="lumi-${id}"]`);

it('in the classic interface, shows an eye that differs from those of the other bots', async () => {
  localStorage.setItem('tolva-r18-ui', 'classic');
  // The ids run from 'id-0' to 'id-6' and the colour is the same for all, so the bots differ in
  // nothing but id. The last one, at index 6, is rendered, while the engine holds the full list.
  const bots = Array.from({ length: 7 }, (_, place) => makeBot(`id-${place}`, { color: 'coral' }));
  const { state } = fakeEngine({ bots });
  render(inWorkspace(<ChatMascot bot={bots[6] as Bot} />, { engine: state }));
  await waitForEye();
  // The seventh bot does not get its default shape, because the shape is too similar to a
  // neighbour's.
  const { sig } = generateEye('id-6', { family: 'ember', variant: 1 });
  expect(eye('id-6')?.dataset).toMatchObject({ seed: 'id-6', family: 'ember', sig });
});

// The classic eye receives the state 'specialist' unchanged, whereas the modern avatar turns it
// into 'working'.
it('in the classic interface, shows that a bot waits for its teammates', async () => {
  localStorage.setItem('tolva-r18-ui', 'classic');
  const tasks = [makeThread('t1', { busy: true, waitingForTeammates: true })];
  render(inWorkspace(<ChatMascot bot={makeBot('scout', { color: 'coral', tasks })} />));
  await waitForEye();
  expect(eye('scout')?.dataset).toMatchObject({
    seed: 'scout',
    family: 'ember',
    state: 'specialist',
  });
});
