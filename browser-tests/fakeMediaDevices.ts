import type { Page } from '@playwright/test';
import { findChromium, headlessSwitches } from '../scripts/browser.mjs';

/**
 * The browser uses only the last `--disable-features` argument, so the feature is added to the
 * existing one.
 */
const browserArguments = headlessSwitches.map((argument) =>
  argument.startsWith('--disable-features=') ? `${argument},WebRtcHideLocalIpsWithMdns` : argument,
);

/**
 * Launches a browser whose microphone receives a tone. Every page may use it without a question.
 */
export const microphoneLaunchOptions = {
  executablePath: findChromium() ?? undefined,
  args: [
    ...browserArguments,
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--allow-loopback-in-peer-connection',
  ],
};

/** Launches a browser whose camera repeats an MJPEG file. */
export const createCameraLaunchOptions = (videoFile: string) => ({
  ...microphoneLaunchOptions,
  args: [...microphoneLaunchOptions.args, `--use-file-for-fake-video-capture=${videoFile}`],
});

/** Records the microphone tracks, so that a test can check whether they are still running. */
export const recordMicrophoneTracks = (page: Page) =>
  page.addInitScript(() => {
    const tracks: MediaStreamTrack[] = [];
    Object.assign(window, { tracks });
    const getUserMedia = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (constraints) => {
      const stream = await getUserMedia(constraints);
      tracks.push(...stream.getTracks());
      return stream;
    };
  });

export const readMicrophoneTracks = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { tracks: MediaStreamTrack[] }).tracks.map(
      ({ readyState, enabled }) => `${readyState} ${enabled ? 'on' : 'muted'}`,
    ),
  );
