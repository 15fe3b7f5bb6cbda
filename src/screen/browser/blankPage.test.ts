/*
 * Checks the blank page rule by laying a few changed fields over the initial browser state.
 */
import { expect, it } from 'vitest';
import { isBlankBrowserPage } from './blankPage';
import { initialBrowserState } from './browserState';

const tab = (url: string, active = true) => ({ tabId: 't1', title: '', url, active });

// The page's own `url` outranks that of the active tab, and a frame without tabs or an address
// counts as blank.
it.each([
  [{ phase: 'none', url: 'https://a.org/' }, true],
  [{ tabs: [tab('https://a.org/', false)], url: 'https://a.org/' }, true],
  [{ tabs: [tab('About:Blank')], frame: 'data:' }, true],
  [{ tabs: [tab('https://a.org/')] }, false],
  [{ tabs: [tab('about:blank')], url: 'https://a.org/' }, false],
  [{ frame: 'data:' }, true],
  [{}, false],
] as const)('the browser state %j counts as a blank page: %s', (change, isBlank) => {
  expect(isBlankBrowserPage({ ...initialBrowserState, ...change } as never)).toBe(isBlank);
});
