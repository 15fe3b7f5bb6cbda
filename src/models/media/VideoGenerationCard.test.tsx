/*
 * Checks how the video card describes a clip, converts typed limits on saving and reports a check.
 * One clip model is offered, and its key "openai::veo" selects it in the list.
 */
import { cleanup } from '@testing-library/react';
import { afterEach, expect, it } from 'vitest';
import { card, image, press, show, type } from '../testing/helperSettings';

afterEach(cleanup);

it('saves the video model and its limits', async () => {
  const film = { ...image, model: 'veo', seconds: 8, usd: 1.2 };
  const { save, method } = await show({}, { images: [], videos: [film] });
  const video = card('Video generation');
  type(video, 'Video model', 'openai::veo');
  expect(video.getByText('8 s per clip · ≈ $1.2')).toBeTruthy();
  // An empty number counts as 0 and is raised to the minimum of 1.
  type(video, /^Clips/, '');
  // The comma is read as a decimal sign, which gives 12.5.
  type(video, /^Daily/, '12,5');
  await press(video, 'Save');
  const choice = { provider: 'openai', model: 'veo' };
  expect(save).toHaveBeenLastCalledWith({ videoGen: { ...choice, maxPerTurn: 1, dailyUsd: 12.5 } });
  method('testMedia656').mockResolvedValueOnce({ ok: true, message: '' });
  // The check sends the model that is selected in the form, so it is chosen again after the save.
  type(video, 'Video model', 'openai::veo');
  await press(video, 'Check');
  expect(method('testMedia656')).toHaveBeenCalledWith('videos', choice);
  expect(video.getByRole('status').textContent).toBe('Video works.');
});
