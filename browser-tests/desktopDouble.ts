/*
 * Keeps the state of a simulated Mac in the test process and connects it to both the page and the
 * engine. A call from the page goes through an exposed function to `answer`, which records it and
 * hands most commands to `change`. That method updates the status, reports it to the engine if a
 * device is linked, and passes it to the listeners in the page. Tests can call `change` directly
 * for events that do not start in the page.
 */
import type { Page } from '@playwright/test';
import type { TestEngine } from './engine';

interface Credential {
  hostToken: string;
  deviceId: string;
  label: string;
  wsUrl: string;
}

/**
 * `MacStatus` is derived from this object, so a new field is added here alone. The cast on
 * `deviceId` lets the type accept a string later on.
 */
const unlinked = {
  status: 'disconnected',
  connected: false,
  paused: false,
  viewEnabled: false,
  controlEnabled: false,
  keepAwake: true,
  deviceId: null as string | null,
  label: 'MacBook of Ann',
  tccValid: true,
  tcc: { accessibility: true, screenRecording: true },
};

type MacStatus = typeof unlinked;

/**
 * Plays the desktop app on a Mac: it puts its bridge into the page, keeps what it is told beyond a
 * reload, and reports to the engine as the real one does. Call it before the page is opened.
 */
export class DesktopDouble {
  status: MacStatus;
  /** What the page has called, with what it passed. */
  readonly calls: [name: string, ...values: unknown[]][] = [];

  private constructor(
    private readonly page: Page,
    private readonly engine: TestEngine,
    start: Partial<MacStatus>,
  ) {
    this.status = { ...unlinked, ...start };
  }

  /**
   * A constructor cannot wait, so this method creates the object and then installs both the
   * function and the script.
   */
  static async open(page: Page, engine: TestEngine, start: Partial<MacStatus> = {}) {
    const app = new DesktopDouble(page, engine, start);
    await page.exposeFunction('callDesktopDouble', (name: string, ...values: unknown[]) =>
      app.answer(name, values),
    );
    // This function is run inside the page, in each new document, and cannot use anything from
    // this module. That is why the names are listed within it.
    await page.addInitScript(() => {
      const names = [
        'getStatus',
        'saveCredential',
        'setPermissions',
        'setKeepAwake',
        'pause',
        'resume',
        'checkTcc',
      ];
      const listeners = new Set<(status: unknown) => void>();
      const call = Reflect.get(window, 'callDesktopDouble') as (...call: unknown[]) => unknown;
      // Each name becomes a function that forwards to the test: `pause()` in the page ends up as
      // `answer('pause', [])`.
      const bridge = {
        ...Object.fromEntries(
          names.map((name) => [name, (...values: unknown[]) => call(name, ...values)]),
        ),
        onStatusChange(listener: (status: unknown) => void) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
      };
      const tell = (status: unknown) => {
        for (const listener of listeners) listener(status);
      };
      Object.assign(window, { tolvaMacBridge: bridge, tellDesktopDouble: tell });
    });
    return app;
  }

  /** Something happens on the Mac itself. */
  async change(fields: Partial<MacStatus>): Promise<MacStatus> {
    this.status = { ...this.status, ...fields };
    const { deviceId, paused, connected } = this.status;
    // Derived after the new fields are in place, so a `status` passed by a caller is overwritten.
    // A lost connection outranks a pause: with `paused` true and `connected` false the result is
    // 'disconnected'.
    this.status.status = !connected ? 'disconnected' : paused ? 'paused' : 'connected';
    // Without a device there is nobody to report for. This also holds for the change that removes
    // the link.
    if (deviceId) {
      const { viewEnabled, controlEnabled, tccValid, tcc } = this.status;
      const report = { online: connected, paused, viewEnabled, controlEnabled, tccValid, tcc };
      await this.engine.control({ do: 'mac-says', deviceId, report });
    }
    // The optional call lets a change pass quietly if the page has not run the script yet. It can
    // still ask with `getStatus` later.
    await this.page.evaluate(
      (status) => Reflect.get(window, 'tellDesktopDouble')?.(status),
      this.status,
    );
    return this.status;
  }

  /** The engine cuts the app off when its Mac is taken off the account. */
  private async lookWhetherLinked(): Promise<MacStatus> {
    const { deviceId } = this.status;
    if (!deviceId) return this.status;
    const { computers } = await this.engine.read<{ computers: { deviceId: string }[] }>(
      '/api/tolva-devices/computers',
    );
    const isLinked = computers.some((mac) => mac.deviceId === deviceId);
    return isLinked ? this.status : this.change({ deviceId: null, connected: false });
  }

  private answer(name: string, values: unknown[]): Promise<unknown> | unknown {
    // Returns before the recording, so `calls` is not filled with mere status queries.
    if (name === 'getStatus') return this.lookWhetherLinked();
    this.calls.push([name, ...values]);
    const [value] = values;
    switch (name) {
      case 'saveCredential': {
        // Only the id and the label enter the status. The full credential can be read from
        // `calls`.
        const { deviceId, label } = value as Credential;
        return this.change({ deviceId, label, connected: true, paused: false });
      }
      case 'setPermissions':
        return this.change(value as Partial<MacStatus>);
      case 'setKeepAwake':
        return this.change({ keepAwake: value as boolean });
      case 'pause':
        return this.change({ paused: true });
      case 'resume':
        return this.change({ paused: false });
      case 'checkTcc':
        return { tccValid: this.status.tccValid, ...this.status.tcc };
    }
  }
}
