/*
 * Checks on single messages that isFeedMessage accepts text, HTML or a card as content, and
 * rejects empty messages, activities and helper intros.
 */
import { expect, it } from 'vitest';
import { makeMessage } from '../../shell/engineState/testEngine';
import { isFeedMessage } from './paneRows';

it.each([
  [{}, true],
  [{ text: '' }, false],
  [{ text: '', html: { html: '<p>' } }, true],
  [{ text: '', card: { title: 'May I?', subtitle: '', options: [] } }, true],
  [{ kind: 'activity' }, false],
  [{ helperIntro: true as const }, false],
])('decides whether the pane shows %j: %s', (values, isShown) => {
  expect(isFeedMessage(makeMessage('m', 1, values))).toBe(isShown);
});
