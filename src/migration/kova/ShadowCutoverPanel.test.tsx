import { act, fireEvent, render, screen } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { ShadowCutoverPanel } from './ShadowCutoverPanel';
import { kovaEngine, stubKovaEngine } from './testing/kovaEngine';

beforeEach(stubKovaEngine);

const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

const countRequests = (path: string) => kovaEngine.requests.filter(([one]) => one === path).length;

const active = { shadow_cutover: { stage: 'active_in_tolva' }, activated_routines: [{}] };

it('clears an automatic pause confirmation when Kova resumes, but keeps a manual one', async () => {
  let paused = true;
  kovaEngine.replies = {
    '/cutover-status': () => [200, { source_paused_detected: paused }],
    '/shadow-activate': () => [200, active],
  };
  const panel = (
    <ShadowCutoverPanel
      {...{ botId: 'x', botName: 'Ada', sourceBotId: 'ada', shadow: undefined, pausedCount: 1 }}
    />
  );
  await act(async () => render(inWorkspace(panel)));
  expect(screen.queryByRole('checkbox')).toBeNull();

  // The schedules were resumed in Kova. The click detects this and activates nothing.
  paused = false;
  await press('Turn on in Tolva');
  expect(countRequests('/shadow-activate')).toBe(0);
  const tick = () => screen.getByRole<HTMLInputElement>('checkbox');
  expect(tick().checked).toBe(false);

  fireEvent.click(tick());
  await act(async () => fireEvent.focus(window));
  expect(tick().checked).toBe(true);
  await press('Turn on work in Tolva');
  expect(screen.getByText('On in Tolva · schedules started: 1')).toBeTruthy();
});
