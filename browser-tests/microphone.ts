import type { Page } from '@playwright/test';
import { findChromium, quietBrowser } from '../scripts/browser.mjs';

/** The browser only knows the last list of features that it is given. */
const switchedOff = quietBrowser.map((argument) =>
  argument.startsWith('--disable-features=') ? `${argument},WebRtcHideLocalIpsWithMdns` : argument,
);

/** A browser whose microphone hears a tone, and which lets every page listen. */
export const withMicrophone = {
  executablePath: findChromium() ?? undefined,
  args: [
    ...switchedOff,
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--allow-loopback-in-peer-connection',
  ],
};

/** A browser whose camera plays a file of JPEG pictures, over and over. */
export const withCamera = (film: string) => ({
  ...withMicrophone,
  args: [...withMicrophone.args, `--use-file-for-fake-video-capture=${film}`],
});

/** Keeps the tracks of the microphone, so that one can see whether they still run. */
export const watchMicrophone = (page: Page) =>
  page.addInitScript(() => {
    const tracks: MediaStreamTrack[] = [];
    Object.assign(window, { tracks });
    const ask = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await ask(wanted);
      tracks.push(...stream.getTracks());
      return stream;
    };
  });

export const microphone = (page: Page) =>
  page.evaluate(() =>
    (window as unknown as { tracks: MediaStreamTrack[] }).tracks.map(
      ({ readyState, enabled }) => `${readyState} ${enabled ? 'on' : 'muted'}`,
    ),
  );
