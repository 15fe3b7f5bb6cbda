import type { FrameLocator, Locator, Page } from '@playwright/test';
import { createLaunchData } from '../local-engine/people/testTelegram';
import { telegramWebOrigins } from '../src/engine/telegramWeb';

/**
 * A page like that of Telegram: it opens the address in its URL fragment in a frame, exchanges
 * the events of Mini Apps with the frame, and shows Telegram's buttons.
 */
const telegramPage = `<!doctype html><meta charset="utf-8"><title>Telegram</title>
<style>
  body { margin: 0; height: 100dvh; display: flex; flex-direction: column; background: #000; }
  iframe { flex: 1; border: 0; }
  button { font: 15px system-ui; padding: 12px; border: 0; color: #fff; background: #0a84ff; }
  [hidden] { display: none; }
</style>
<button id="back" hidden>Back</button><iframe></iframe><button id="main" hidden></button>
<script>
  const [frame, back, main] = ['iframe', '#back', '#main'].map((one) => document.querySelector(one));
  const address = decodeURIComponent(location.hash.slice(1));
  const { origin } = new URL(address);
  const tell = (eventType, eventData = {}) =>
    frame.contentWindow.postMessage(JSON.stringify({ eventType, eventData }), origin);
  window.heard = [];
  addEventListener('message', ({ data, source }) => {
    if (source !== frame.contentWindow || typeof data !== 'string') return;
    const { eventType, eventData } = JSON.parse(data);
    heard.push(eventType);
    if (eventType === 'web_app_setup_back_button') back.hidden = !eventData.is_visible;
    if (eventType === 'web_app_setup_main_button') {
      main.hidden = !eventData.is_visible;
      main.disabled = eventData.is_progress_visible;
      main.textContent = eventData.text;
    }
    if (eventType === 'web_app_open_link') open(eventData.url, '_blank', 'noopener');
    if (eventType === 'web_app_close') frame.remove();
    if (eventType === 'web_app_request_safe_area') tell('safe_area_changed', { top: 0, bottom: 0 });
  });
  back.onclick = () => tell('back_button_pressed');
  main.onclick = () => tell('main_button_pressed');
  frame.src = address;
</script>`;

/** Simulates Telegram in a browser: a page of another origin that opens the Mini App in a frame. */
export class TelegramWeb {
  readonly app: FrameLocator;
  readonly backButton: Locator;
  readonly mainButton: Locator;

  constructor(
    readonly page: Page,
    private readonly engineUrl: string,
  ) {
    this.app = page.frameLocator('iframe');
    this.backButton = page.locator('#back');
    this.mainButton = page.locator('#main');
  }

  async open(startParam = '', origin = telegramWebOrigins[0]): Promise<void> {
    const fragment = new URLSearchParams({
      tgWebAppData: createLaunchData({}, { startParam }),
      tgWebAppVersion: '8.0',
      tgWebAppPlatform: 'web',
    });
    await this.page.route(`${origin}/**`, (route) =>
      route.fulfill({ contentType: 'text/html', body: telegramPage }),
    );
    const address = encodeURIComponent(`${this.engineUrl}/#${fragment}`);
    // With the same query, only the fragment would change and the page would not reload.
    await this.page.goto(`${origin}/?${Math.random()}#${address}`);
  }
}
