// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { createBrowserDriver } from './browserDriver';
import { pauseWhenHidden } from './pauseWhenHidden';
import { simulateBrowser } from './testing/simulatedBrowser';

it('sends no pictures to a page that nobody sees, unless its user steers', async () => {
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

it('makes way for the windows used last, and goes on as the same viewer', async () => {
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
