/*
 * Sends events to the Telegram client and distributes the events that come back. Outgoing events
 * pass through `post`, which uses the first channel it finds: the injected proxy,
 * `external.notify` or the parent window. Events that need a certain version go through
 * `postSince` first. Incoming events arrive by a direct call or by a message from the parent, and
 * both ways lead to `handleEvent`, which updates the page before it calls the handlers. Handlers
 * can be added at any time, but nothing arrives until `boot` has installed the receivers.
 */
import { compareVersions } from '../engine/compareVersions';
import { asRecord, isNumber, parseRecord, type RawRecord } from '../engine/records/coerce';
import { telegramWebOrigins } from '../engine/telegramWeb';

const black = '#000000';
const sides = ['top', 'bottom', 'left', 'right'] as const;

interface MainButton {
  /** An empty text hides the button. */
  text: string;
  progress?: boolean;
}

/** The objects that Telegram's clients add to the window. */
interface TelegramWindow {
  TelegramWebviewProxy?: { postEvent?(name: string, data: string): void };
  external?: { notify?(text: string): void };
  Telegram?: { WebView?: { receiveEvent?(name: string, data: unknown): void } };
  /** Records all events if the Mini App runs outside Telegram for a test. */
  __TOLVA_TMA73__?: { events: { type: string; data: object }[] };
}

type Handler = (data: RawRecord) => void;

/**
 * Gives whole pixels from 0 to 399, and 0 for everything else. For example, 47.6 becomes 48, while
 * -3 and 400 become 0. A missing value turns into NaN, which fails both comparisons and also gives
 * 0.
 */
function parseInset(value: unknown): number {
  const pixels = Math.round(Number(value));
  return pixels >= 0 && pixels < 400 ? pixels : 0;
}

/**
 * Exchanges Mini App events with Telegram through the interface that the Telegram client
 * provides.
 */
export class TmaBridge {
  /**
   * The handlers of a name form a set, so adding the same function twice still calls it once per
   * event, and one removal is enough.
   */
  private readonly handlers = new Map<string, Set<Handler>>();
  private readonly page: Window & TelegramWindow;
  private isInstalled = false;

  constructor(
    page: Window,
    private readonly version: string,
    private readonly isRecording = false,
  ) {
    this.page = page as Window & TelegramWindow;
    if (isRecording) this.page.__TOLVA_TMA73__ ??= { events: [] };
  }

  supports(version: string): boolean {
    return compareVersions(this.version, version) >= 0;
  }

  /** Whether a Telegram client can receive events. */
  get isInTelegram(): boolean {
    // This tells only whether a channel exists. A page in any frame counts, and `getParentOrigins`
    // decides later whether the parent may receive anything.
    const { TelegramWebviewProxy, external, parent } = this.page;
    return Boolean(TelegramWebviewProxy?.postEvent || external?.notify || parent !== this.page);
  }

  on(name: string, handler: Handler): () => void {
    const handlers = this.handlers.get(name) ?? new Set();
    this.handlers.set(name, handlers.add(handler));
    return () => handlers.delete(handler);
  }

  /** Connects the bridge once, and configures the appearance of the Mini App. */
  boot(): void {
    // The receivers must be in place first, because the client can answer the events below.
    this.install();
    // Events sent with `post` go to every version, and those sent with `postSince` are skipped on
    // older ones.
    this.post('web_app_ready');
    this.post('web_app_expand');
    this.postSince('8.0', 'web_app_request_fullscreen');
    this.postSince('6.1', 'web_app_set_header_color', { color: black });
    this.postSince('6.1', 'web_app_set_background_color', { color: black });
    this.postSince('7.10', 'web_app_set_bottom_bar_color', { color: black });
    this.postSince('7.7', 'web_app_setup_swipe_behavior', { allow_vertical_swipe: false });
    this.postSince('8.0', 'web_app_request_safe_area');
    this.postSince('8.0', 'web_app_request_content_safe_area');
    this.post('web_app_request_viewport');
  }

  showBackButton(isVisible: boolean): void {
    this.postSince('6.1', 'web_app_setup_back_button', { is_visible: isVisible });
  }

  showMainButton({ text, progress = false }: MainButton): void {
    this.post('web_app_setup_main_button', {
      is_visible: text !== '',
      is_active: true,
      is_progress_visible: progress,
      text: text.slice(0, 64),
      color: '#0A84FF',
      text_color: '#FFFFFF',
      has_shine_effect: false,
    });
  }

  /**
   * One event name covers three forms of data. `light` and `medium` are impacts, `selection` has
   * no further detail, and the remaining kinds are notifications.
   */
  haptic(kind: 'selection' | 'success' | 'warning' | 'error' | 'light' | 'medium'): void {
    const name = 'web_app_trigger_haptic_feedback';
    if (kind === 'selection') this.postSince('6.1', name, { type: 'selection_change' });
    else if (kind === 'light' || kind === 'medium') {
      this.postSince('6.1', name, { type: 'impact', impact_style: kind });
    } else this.postSince('6.1', name, { type: 'notification', notification_type: kind });
  }

  closeToChat(): void {
    this.post('web_app_close', { return_back: true });
  }

  /** Returns false if this version of Telegram does not support it. */
  addToHomeScreen(): boolean {
    return this.postSince('8.0', 'web_app_add_to_home_screen');
  }

  checkHomeScreen(): void {
    this.postSince('8.0', 'web_app_check_home_screen');
  }

  openTelegramLink(path: string): void {
    this.postSince('6.1', 'web_app_open_tg_link', { path_full: path });
  }

  openLink(url: string): void {
    this.post('web_app_open_link', { url });
  }

  /**
   * The result says whether the version supports the event, not whether it was delivered, because
   * `post` hides failures.
   */
  private postSince(version: string, name: string, data: object = {}): boolean {
    const isKnown = this.supports(version);
    if (isKnown) this.post(name, data);
    return isKnown;
  }

  private post(type: string, data: object = {}): void {
    const { page } = this;
    // Recording happens before a channel is chosen, so events are also recorded where no client
    // exists.
    if (this.isRecording) page.__TOLVA_TMA73__?.events.push({ type, data });
    // `notify` and `postMessage` take a single text, so it must hold the name as well. The proxy
    // takes the name as a separate argument.
    const text = JSON.stringify({ eventType: type, eventData: data });
    try {
      if (page.TelegramWebviewProxy?.postEvent) {
        page.TelegramWebviewProxy.postEvent(type, JSON.stringify(data));
      } else if (page.external?.notify) page.external.notify(text);
      else if (page.parent !== page) {
        // The browser delivers a message only if the given origin matches the parent's, so trying
        // the whole list does not reveal the event to another origin.
        for (const origin of this.getParentOrigins()) page.parent.postMessage(text, origin);
      }
    } catch {
      // The page also works if Telegram does not receive the event.
    }
  }

  /**
   * Returns the origins that may receive events. Events can contain the code that links an
   * account, so they must not reach other pages.
   */
  private getParentOrigins(): string[] {
    const { origin, ancestorOrigins } = this.page.location;
    const allowed = [origin, ...telegramWebOrigins];
    // Some browsers reveal the parent's origin. The other origins are not needed then.
    const parent = ancestorOrigins?.[0];
    // If the known parent is not on the list, the result is empty. Then nothing is sent to it and
    // its messages are ignored.
    return parent ? allowed.filter((one) => one === parent) : allowed;
  }

  private install(): void {
    // A second installation would wrap `receiveEvent` again and add another message listener, so
    // handlers would run twice for each event.
    if (this.isInstalled) return;
    this.isInstalled = true;
    const { page } = this;
    page.Telegram ??= {};
    page.Telegram.WebView ??= {};
    const view = page.Telegram.WebView;
    // A receiver that already exists keeps working: it is called after the bridge's own handling,
    // with the same arguments.
    const previousHandler = view.receiveEvent;
    view.receiveEvent = (name, data) => {
      this.handleEvent(name, data);
      previousHandler?.call(view, name, data);
    };
    page.addEventListener('message', ({ data, source, origin }) => {
      // Outside a frame, `parent` is the page itself, so without the first condition the page's
      // own messages would pass the check of the source.
      if (page.parent === page || source !== page.parent || typeof data !== 'string') return;
      if (!this.getParentOrigins().includes(origin)) return;
      const { eventType, eventData } = parseRecord(data);
      // Text that is not valid JSON yields no `eventType` and is dropped here.
      if (typeof eventType === 'string') this.handleEvent(eventType, eventData);
    });
  }

  private handleEvent(name: string, payload: unknown): void {
    const data = asRecord(payload);
    // The page is updated first, so handlers already see the new insets and height.
    this.applyToPage(name, data);
    // The loop runs over a copy, so a handler can remove itself or add others without changing who
    // receives this event.
    for (const handler of [...(this.handlers.get(name) ?? [])]) {
      try {
        handler(data);
      } catch (error) {
        console.error(error);
      }
    }
  }

  private applyToPage(name: string, data: RawRecord): void {
    const { style, dataset } = this.page.document.documentElement;
    const setInsets = (area: string) => {
      for (const side of sides) {
        // All four sides are written each time. A side missing from the data becomes 0px instead
        // of keeping its old value.
        style.setProperty(`--tma73-${area}-${side}`, `${parseInset(data[side])}px`);
      }
    };
    if (name === 'safe_area_changed') setInsets('safe');
    else if (name === 'content_safe_area_changed') setInsets('content');
    else if (name === 'fullscreen_changed') {
      dataset.tmaFullscreen = data.is_fullscreen ? '1' : '0';
    } else if (name === 'fullscreen_failed') this.post('web_app_expand');
    else if (name === 'viewport_changed' && isNumber(data.height)) {
      style.setProperty('--tma73-vh', `${Math.round(data.height)}px`);
    }
  }
}
