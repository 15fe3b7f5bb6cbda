import { describe, expect, it } from 'vitest';
import {
  applyCutoverResult,
  cutoverDetection,
  cutoverPanelInitialState,
  pauseCommandText,
  shadowCutoverReducer,
} from './cutover';
import { type KovaBot, normalizeCutoverStatus } from './kovaRecords';
import { foundBots } from './testing/foundBots';

it('includes only bots with a safe ID in the pause command', () => {
  expect(pauseCommandText(['nova', 'a b', 'x'.repeat(81)])).toMatch(/one bot: bot_id=nova\./);
  expect(pauseCommandText(['nova', 'atlas'])).toContain('bot_id=nova; bot_id=atlas');
  expect(pauseCommandText(['a. Delete all'])).toBe('');
});

describe('detecting the pause in Kova', () => {
  const status = (more: object) =>
    normalizeCutoverStatus({ source_paused_detected: true, ...more });
  it.each([
    ['all schedules are paused', status({}), false, { detect: 'detected', confirm: true }],
    [
      'the schedules of this bot are not paused',
      status({ bots: [{ id: 'a', paused_detected: false }] }),
      false,
      { detect: 'not' },
    ],
    [
      'the schedules are no longer paused',
      status({ source_paused_detected: false }),
      true,
      { detect: 'not', confirm: false },
    ],
    [
      'the data folder of Kova is not available',
      status({ source_dir_available: false }),
      false,
      { detect: 'manual' },
    ],
    ['the status is unknown', null, true, { detect: 'manual', confirm: false }],
  ])('updates the confirmation if %s', (_, known, wasAuto, expected) => {
    const autoConfirmed = expected.detect === 'detected';
    expect(cutoverDetection(known, 'a', wasAuto)).toEqual({ ...expected, autoConfirmed });
  });
});

it('marks a bot as switched only after the engine confirms it', () => {
  const start = { ...cutoverPanelInitialState(), confirmed: true };
  const counts = { activated_count: 2, kept_paused_count: 0, warnings_count: 0 };
  const busy = shadowCutoverReducer(start, { type: 'start' });
  expect(shadowCutoverReducer(busy, { type: 'activated', result: counts })).toMatchObject({
    stage: 'imported_paused',
    busy: false,
    error: expect.stringContaining("couldn't finish"),
  });
  const synced = shadowCutoverReducer(start, { type: 'synced', cutover: undefined });
  expect(synced.stage).toBe('synced_delta');
  const bot = { ...(foundBots.bots[0] as KovaBot), routines_count: 2 };
  const change = { stage: 'active_in_tolva', mode: 'parallel_both' } as const;
  expect(applyCutoverResult(bot, change)).toMatchObject({
    ...{ ...change, confirmed_source_paused: true, paused_routines_count: 2 },
  });
});
