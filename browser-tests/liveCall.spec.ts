/*
 * Holds voice calls over WebRTC between the app and a second browser page that acts as the voice
 * service's end. The test service passes the app's offer to that page, `answerCall` returns the
 * answer, and `tell` then sends events over the data channel that the app opened. The fixture must
 * be ready before the engine, whose environment contains the service's URL. The tests follow the
 * microphone's tracks through the call, since a track that stays open after hanging up is the
 * failure they look for.
 */
import { TestLiveService } from '../local-engine/integrations/voice/testLiveService';
import { expect, test as withEngine } from './engine';
import { expectAccessible } from './expectAccessible';
import {
  microphoneLaunchOptions,
  readMicrophoneTracks,
  recordMicrophoneTracks,
} from './fakeMediaDevices';

interface CallPeer {
  service: TestLiveService;
  tell: (event: object) => Promise<void>;
}

/** Simulates the other side of a call: it receives the microphone's sound and plays a tone. */
async function answerCall(offer: string): Promise<string> {
  // The function is serialised and run inside the peer page, so it can use nothing from this
  // module.
  const peer = new RTCPeerConnection();
  const context = new AudioContext();
  const voice = context.createMediaStreamDestination();
  const tone = context.createOscillator();
  tone.connect(voice);
  tone.start();
  // Kept on `window`, because `tell` reaches the channel later through separate `evaluate` calls.
  peer.ondatachannel = ({ channel }) => Object.assign(window, { channel });
  // The order matters: the offer first, then the tone's track, then the answer. A track added
  // after the answer would not be part of it, and the caller would hear nothing.
  await peer.setRemoteDescription({ type: 'offer', sdp: offer });
  for (const track of voice.stream.getTracks()) peer.addTrack(track, voice.stream);
  await peer.setLocalDescription(await peer.createAnswer());
  // The answer is handed over once as text, with no later exchange of network candidates, so it
  // must already contain them.
  while (peer.iceGatheringState !== 'complete') await new Promise((next) => setTimeout(next, 20));
  return peer.localDescription?.sdp ?? '';
}

const test = withEngine.extend<{ other: CallPeer }>({
  other: async ({ browser }, use) => {
    const peer = await browser.newPage();
    const service = await TestLiveService.start((offer) => peer.evaluate(answerCall, offer));
    await use({
      service,
      async tell(event) {
        // Sending on a channel that is not open throws. Before the caller has connected there is
        // no channel at all, hence the optional access.
        await peer.waitForFunction(
          () => (window as unknown as { channel?: RTCDataChannel }).channel?.readyState === 'open',
        );
        await peer.evaluate(
          (text) => (window as unknown as { channel: RTCDataChannel }).channel.send(text),
          JSON.stringify(event),
        );
      },
    });
    await service.stop();
    await peer.close();
  },
  engineEnv: async ({ other }, use) => use({ TOLVA_PACE: 'fast', TOLVA_MAKERS: other.service.url }),
});

test.use({ launchOptions: microphoneLaunchOptions });

test('sets up a voice service, holds a call by keyboard and releases the microphone', async ({
  page,
  engine,
  other: { service, tell },
}) => {
  await recordMicrophoneTracks(page);
  await page.goto(engine.url);
  // Without a connected service, the button opens the settings instead of a call.
  await page.getByRole('button', { name: 'Start a live voice call' }).press('Enter');
  const settings = page.getByRole('dialog', { name: 'Voice and live call' });
  await settings.getByLabel('API key for calls').fill('sk-live-4711');
  await expectAccessible(page, '.voice-settings-modal');
  await settings.getByLabel('API key for calls').press('Enter');
  await expect(settings.getByText('Voice settings saved')).toBeVisible();
  await expect(settings.getByText('Voice service configured')).toBeVisible();
  // Saving the key must not open the microphone, so no track may have been recorded yet.
  expect(await readMicrophoneTracks(page)).toEqual([]);
  await settings.press('Escape');

  await page.getByRole('button', { name: 'Start a live voice call' }).press('Enter');
  const bar = page.locator('.live-call-bar');
  await expect(bar).toContainText('Live with Tolva');
  // The two pieces arrive under different event types and must still join into one text, "Good
  // morning!".
  await tell({ type: 'session.output_transcript.delta', delta: 'Good ' });
  await tell({ type: 'response.output_audio_transcript.delta', delta: 'morning!' });
  await expect(bar).toContainText('Good morning!');
  // The position advances only when sound is actually playing, so this proves that the peer's tone
  // arrives.
  await expect
    .poll(() => page.locator('audio').evaluate((audio: HTMLAudioElement) => audio.currentTime))
    .toBeGreaterThan(0);
  await tell({ type: 'session.input_transcript.delta', delta: 'Show me a table' });
  await bar.getByRole('button', { name: 'Send to this chat' }).press('Enter');
  await expect(page.locator('.message--user').last()).toContainText('Show me a table');
  await expect(bar).toContainText('Bot replied');
  await expectAccessible(page, '.live-call-bar');
  await bar.getByRole('button', { name: 'Mute microphone' }).press('Enter');
  await expect(bar.getByRole('button', { name: 'Unmute microphone' })).toBeFocused();
  // Muting keeps the latest track alive but silent, unlike hanging up, which ends it.
  await expect.poll(async () => (await readMicrophoneTracks(page)).at(-1)).toBe('live muted');

  await bar.getByRole('button', { name: 'Hang up' }).press('Enter');
  const stillOpen = async () =>
    (await readMicrophoneTracks(page)).filter((track) => !track.startsWith('ended'));
  await expect.poll(stillOpen).toEqual([]);
  await expect(page.getByRole('button', { name: 'Start a live voice call' })).toBeEnabled();
  await expect.poll(() => engine.read('/api/live/call')).toEqual({ call: null, ready: true });
  const listRequestedPaths = () => service.requests.map(({ path }) => path);
  // The path names the call, so this shows that the engine also ended it at the service and not
  // just in the page.
  await expect.poll(listRequestedPaths).toContain('/realtime/calls/rtc_1/hangup');
});

test('hanging up in another window closes the microphone, also after a restart of the engine', async ({
  page,
  context,
  engine,
  other: { service },
}) => {
  // The engine cannot end such a call itself.
  service.namesCallAddress = false;
  await engine.send('PUT', '/api/config', { live: { provider: 'openai', key: 'sk-live-4711' } });
  await recordMicrophoneTracks(page);
  await page.goto(engine.url);
  await page.getByRole('button', { name: 'Start a live voice call' }).click();
  await expect(page.locator('.live-call-bar')).toContainText('Live with Tolva');
  await engine.start();
  // The restarted engine has to learn of the running call again, so the test waits for that before
  // it opens the second window.
  const isKnown = async () =>
    (await engine.read<{ call: unknown }>('/api/live/call')).call !== null;
  await expect.poll(isKnown).toBe(true);
  // One live track means that the page kept its microphone through the restart and opened no
  // second one.
  expect(await readMicrophoneTracks(page)).toEqual(['live on']);

  const secondWindow = await context.newPage();
  await secondWindow.goto(engine.url);
  const bar = secondWindow.locator('.live-call-bar');
  await expect(bar).toContainText('The sound of this call is in another window');
  await bar.getByRole('button', { name: 'Hang up' }).click();
  await expect.poll(() => readMicrophoneTracks(page)).toEqual(['ended on']);
  await expect(page.getByRole('button', { name: 'Start a live voice call' })).toBeEnabled();
});
