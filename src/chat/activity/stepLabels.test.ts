/*
 * Checks the labels in both languages, the summary of tool calls and the measured duration. The
 * language is passed explicitly, so the results don't depend on the current setting.
 */
import { describe, expect, it } from 'vitest';
import { elapsedSeconds, stepsLabel, summarizeSteps, toolStepperTitle } from './stepLabels';

// Russian chooses the form by the last digits: 21 takes the singular, but 11 and 112 take the form
// for many. Fractions are cut off, and negative counts become 0.
it.each([
  [0, '0 steps', '0 шагов'],
  [1, '1 step', '1 шаг'],
  [3.9, '3 steps', '3 шага'],
  [11, '11 steps', '11 шагов'],
  [21, '21 steps', '21 шаг'],
  [22, '22 steps', '22 шага'],
  [112, '112 steps', '112 шагов'],
  [-2, '0 steps', '0 шагов'],
])('formats the number of steps %d in both languages', (count, english, russian) => {
  expect([stepsLabel(count, 'en'), stepsLabel(count, 'ru')]).toEqual([english, russian]);
});

it('formats the title of the steps for each state', () => {
  expect(toolStepperTitle('done', 1, 'en')).toBe('What I did · 1 tool call');
  expect(toolStepperTitle('error', 2, 'en')).toBe('An error occurred · 2 tool calls');
  expect(toolStepperTitle('working', 5, 'ru')).toBe('Выполняю · 5 шагов');
});

describe('the summary of a run', () => {
  // The second and fourth titles both count as opened pages, while `my_tool` has no entry.
  const titles = ['web_search · flats', 'web_fetch · a', 'my_tool · b', 'agent_browser_open · c'];

  it('distinguishes data that was changed from data that was only read', () => {
    const steps = ['session_search', 'data_sql', 'data_change'];
    expect(summarizeSteps(steps, 'en')).toBe(
      'Searched history, looked at the data, changed the data',
    );
  });

  it('counts steps of the same kind and leaves out unknown tools', () => {
    expect(summarizeSteps(titles, 'en')).toBe('Searched the web, opened 2 pages');
    expect(summarizeSteps(titles, 'ru')).toBe('Искал в интернете, открыл 2 страницы');
    expect(summarizeSteps(['my_tool'], 'en')).toBe('');
  });
});

// In the first row the steps overlap: 12,340 ms from the earliest start to the latest end gives
// 12.3 s, not the sum of both. A step without an end lasts until the current time, 20,000.
it.each([
  [
    [
      [0, 4000],
      [1000, 12_340],
    ],
    12.3,
  ],
  [[[0, 5000]], 5],
  [[[0, undefined]], 20],
  [[], 0],
])('measures the time from the first start to the last end: %j', (times, seconds) => {
  const steps = times.map(([startedAt = 0, endedAt], at) => ({
    id: `${at}`,
    title: '',
    status: 'success' as const,
    startedAt,
    endedAt,
  }));
  expect(elapsedSeconds(steps, 20_000)).toBe(seconds);
});
