/*
 * Tests the bridge search, the next-step button and the download card through rendered components.
 * Network access is replaced by a table of answers by URL, which each test fills before it renders
 * or while it runs. The small Finder and Cta components connect the real hooks to the real views,
 * so the tests cover the path from an HTTP answer to a visible link. Texts are checked in English,
 * although the components pass Russian keys to the translator.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { inWorkspace } from '../../../shell/screens/testing/inWorkspace';
import { normalizeMacDevice } from '../macDevicesApi';
import { BridgeCta } from './BridgeCta';
import { BridgeDownloadCard } from './BridgeDownloadCard';
import { BRIDGE_STATUS_URL } from './detectBridge';
import { FindBridgeButton, FindBridgeResultCard } from './FindBridge';
import { useFindBridge } from './useFindBridge';
import { useLocalBridgeCta } from './useLocalBridgeCta';

/**
 * Goes through the real normalizer, so the tests use the same shape as the app. The cast to never
 * lets the value fit the loosely typed Finder props.
 */
const mac = (deviceId: string, appVersion = '1.0') =>
  normalizeMacDevice({ deviceId, label: `Mac ${deviceId}`, online: true, appVersion }) as never;

/** The responses by URL. All other URLs return 404. */
let answers: Record<string, object | undefined>;
/**
 * Describes a connected bridge with both permissions granted. Tests override single fields to
 * reach the other states.
 */
const ready = { connected: true, permissionsReady: 2, version: 'v1.0', deviceName: 'Study' };

beforeEach(() => {
  answers = {};
  // Reads answers at call time, so a test can change an entry between two requests. A missing or
  // undefined entry gives a 404 with an empty object as its body.
  vi.stubGlobal('fetch', async (path: string) => {
    const body = answers[path];
    return new Response(JSON.stringify(body ?? {}), { status: body ? 200 : 404 });
  });
  // Makes platform detection see a desktop Mac unless a test gives a phone user agent.
  vi.spyOn(navigator, 'platform', 'get').mockReturnValue('MacIntel');
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * The search gets its list of Macs from the callback, so no request for the account's computers is
 * needed.
 */
function Finder({ macs }: { macs: never[] }) {
  const { busy, result, run, clear } = useFindBridge(async () => ({ computers: macs }));
  return (
    <>
      <FindBridgeButton busy={busy} onClick={run} />
      {result && <FindBridgeResultCard result={result} onClose={clear} />}
    </>
  );
}

/**
 * Runs one full search and returns the text of the card with the addresses of its action links, in
 * page order. It expects a single button on the page before the click, so a second call in one
 * test needs a cleanup first.
 */
async function find(macs: never[] = []) {
  const { container } = render(inWorkspace(<Finder macs={macs} />));
  fireEvent.click(screen.getByRole('button'));
  await screen.findByRole('status');
  const acts = [...container.querySelectorAll('[data-find-bridge-act-r17f]')];
  return {
    text: screen.getByRole('status').textContent ?? '',
    acts: acts.map((link) => link.getAttribute('href')),
  };
}

it('offers to grant the missing permissions for a bridge on this Mac', async () => {
  // JSON leaves out the undefined version, so the title is built without one. The exact text below
  // also proves that no double space remains. One of two permissions gives "needs-permissions".
  answers[BRIDGE_STATUS_URL] = { ...ready, version: undefined, permissionsReady: 1 };
  const { text, acts } = await find();
  expect(text).toContain('Tolva Bridge found on this Mac (Study)');
  expect(text).toContain('(1/2)');
  expect(acts).toEqual(['tolva-bridge://permissions']);
  fireEvent.click(screen.getByRole('button', { name: 'Close the hint' }));
  expect(screen.queryByRole('status')).toBeNull();
});

it('offers installers only if a version has been published', async () => {
  // No bridge answers and no version file exists, so opening an installed app is the only action
  // left.
  expect((await find()).acts).toEqual(['tolva-bridge://connect']);
  cleanup();
  // The account's Mac has 1.0, which is below the minimum of 1.5, so the update to 2.0 is required
  // and not just available.
  answers['/updates/bridge/version.json'] = { version: '2.0', minSupportedVersion: '1.5' };
  const { text, acts } = await find([mac('a')]);
  expect(text).toContain('another Mac on your account (Mac a, Online)');
  expect(text).toContain('Update required: Mac has v1.0, latest is v2.0');
  const pkg = `${window.location.origin}/updates/bridge/Tolva-Bridge-macOS.pkg`;
  // The version file names no pkgUrl, so the update link falls back to the general installer. That
  // is why the same address appears first and last, around the link that opens the app.
  expect(acts).toEqual([pkg, 'tolva-bridge://connect', pkg]);
});

it('on a phone: shows the first four Macs of the account', async () => {
  // The user agent wins over the "MacIntel" platform that is set for all tests, because phones are
  // ruled out first.
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('iPhone');
  const { text } = await find(['a', 'b', 'c', 'd', 'e'].map((id) => mac(id)));
  expect(text).toContain("You're on mobile");
  expect(screen.getAllByRole('listitem')).toHaveLength(4);
});

/**
 * Renders the download card beside the button, as BridgeCta shows nothing for "download". The two
 * extra buttons report a disconnect of the Mac named in the status and of a different one.
 */
function Cta() {
  const { auto, afterDisconnect, onConnectClick } = useLocalBridgeCta();
  return (
    <>
      <BridgeCta auto={auto} onConnectClick={onConnectClick} />
      {auto.cta === 'download' && <BridgeDownloadCard latest={auto.latest} />}
      <button type="button" onClick={() => afterDisconnect('Study')}>
        this
      </button>
      <button type="button" onClick={() => afterDisconnect('Other')}>
        other
      </button>
    </>
  );
}

it('offers to connect this Mac again after it was disconnected', async () => {
  vi.useFakeTimers();
  answers[BRIDGE_STATUS_URL] = ready;
  const { container } = render(inWorkspace(<Cta />));
  const state = () => container.querySelector('.bridge-r17g')?.getAttribute('data-bridge-cta-r17g');
  // Moves the fake clock and lets pending promises finish inside act. An advance of 0 ms is enough
  // to process an answer that is already there.
  const advanceTime = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
  await advanceTime(0);
  expect(state()).toBe('online');
  // The bridge reports the name "Study", so a disconnect of "Other" must not change the offer for
  // this Mac.
  fireEvent.click(screen.getByText('other'));
  await advanceTime(0);
  expect(state()).toBe('online');
  fireEvent.click(screen.getByText('this'));
  // The stubbed bridge still answers as connected. The offer to connect must therefore come from
  // the reported disconnect and not from the status alone.
  await advanceTime(1500);
  expect(state()).toBe('connect');
  fireEvent.click(screen.getByText('Connect this Mac'));
  // There is no wait between the click and this check, so the click itself has to end the
  // disconnected state.
  expect(state()).toBe('online');

  // The bridge now stops answering. After the wait the button is gone, but the download card must
  // not appear either.
  answers[BRIDGE_STATUS_URL] = undefined;
  await advanceTime(2500);
  expect(state()).toBeUndefined();
  expect(screen.queryByText('Download Tolva Bridge for Mac')).toBeNull();
});

it('copies the Terminal command that installs the bridge from the cloud', async () => {
  vi.stubEnv('VITE_TOLVA_CLOUD_HOST', 'cloud.example');
  // The first write fails and later ones succeed, so one test covers both the unchanged label and
  // the confirmation.
  const writeText = vi.fn().mockRejectedValueOnce(new Error('no')).mockResolvedValue(undefined);
  // Spreading navigator copies only its own properties, while the browser defines userAgent on the
  // prototype. It has to be given here explicitly.
  vi.stubGlobal('navigator', { ...navigator, userAgent: '', clipboard: { writeText } });
  render(inWorkspace(<BridgeDownloadCard latest={null} />));
  // The button lies in a closed details element, so the query must accept hidden elements as well.
  const copy = screen.getByRole('button', { name: 'Copy the Terminal command', hidden: true });
  await act(async () => fireEvent.click(copy));
  expect(copy.textContent).toBe('Copy');
  await act(async () => fireEvent.click(copy));
  expect(copy.textContent).toBe('Copied ✓');
  const command = 'curl -fsSL https://cloud.example/updates/bridge/start.sh | bash';
  expect(writeText).toHaveBeenLastCalledWith(command);
});
