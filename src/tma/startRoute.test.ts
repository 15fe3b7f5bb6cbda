import { expect, it } from 'vitest';
import { routeStartParam } from './startRoute';

it.each([
  ['', { tab: 'chat' }],
  ['hello', { tab: 'chat' }],
  ['constructor', { tab: 'chat' }],
  ['tasks', { tab: 'tasks' }],
  ['connectors', { tab: 'more', kind: 'connectors' }],
  ['canvas', { tab: 'canvas' }],
  ['canvas_ab-12', { tab: 'canvas', kind: 'canvas', id: 'ab-12' }],
  ['screen_c_1', { tab: 'screens', kind: 'screen', id: 'c_1' }],
  ['screen_', { tab: 'chat' }],
  ['bot_x', { tab: 'chat', kind: 'bot', id: 'x' }],
  [`bot_${'x'.repeat(129)}`, { tab: 'chat' }],
])('selects the tab for the start parameter "%s"', (startParam, route) => {
  expect(routeStartParam(startParam)).toEqual(route);
});
