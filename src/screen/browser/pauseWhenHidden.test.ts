// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createBrowserDriver } from './browserDriver';
import { pauseWhenHidden } from './pauseWhenHidden';
import { simulateBrowser } from './testing/simulatedBrowser';

it('closes the stream while the page is hidden, unless the user controls the browser', async () => {
  const engine = simulateBrowser();
  const driver = createBrowserDriver({
    ...{ botId: 'b', threadId: 't', onState: () => {}, fetch: engine.fetch },
  });
  const leave = pauseWhenHidden(driver);
  const show = (isShown: boolean) => {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(!isShown);
    document.dispatchEvent(new Event('visibilitychange'));
  };
  await vi.waitFor(() => expect(engine.lines).toHaveLength(1));
  engine.line().sendEvent('ready', { viewerId: 'v' });
  await vi.waitFor(() => expect(driver.state().viewerId).toBe('v'));

  show(false);
  expect(engine.line().isOpen).toBe(false);
  show(true);
  await vi.waitFor(() => expect(engine.lines).toHaveLength(2));
  expect(engine.line().address.searchParams.get('resume')).toBe('v');

  engine.line().sendEvent('ready', { viewerId: 'v' });
  engine.line().sendEvent('control', { held: true, owned: true, controlling: true });
  await vi.waitFor(() => expect(driver.state().control.owned).toBe(true));
  show(false);
  expect(engine.line().isOpen).toBe(true);
  show(true);
  expect(engine.lines).toHaveLength(2);
  leave();
  driver.stop();
});

it('pauses the stream for more recently used windows, and resumes it on focus', async () => {
  const engine = simulateBrowser();
  const driver = createBrowserDriver({
    ...{ botId: 'b', threadId: 't', onState: () => {}, fetch: engine.fetch },
  });
  const leave = pauseWhenHidden(driver);
  await vi.waitFor(() => expect(engine.lines).toHaveLength(1));
  engine.line().sendEvent('ready', { viewerId: 'v' });
  await vi.waitFor(() => expect(driver.state().viewerId).toBe('v'));

  const others = new BroadcastChannel('tolva:lines');
  const soon = Date.now() + 1;
  for (const line of ['a', 'b', 'c']) others.postMessage({ line, rank: `screen ${soon}` });
  await vi.waitFor(() => expect(driver.state().phase).toBe('busy'));
  expect(engine.line().isOpen).toBe(false);
  await vi.waitUntil(() => Date.now() > soon);
  window.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(engine.lines).toHaveLength(2));
  expect(engine.line().address.searchParams.get('resume')).toBe('v');
  others.close();
  leave();
  driver.stop();
});
