/*
 * Plays the Mac app for a page under test. The page calls a bridge object, whose functions lead
 * out of the browser into this class, where the status lives. Each change takes one path: it
 * updates the status, reports to the engine if a device is linked, then notifies the listeners in
 * the page. Since the status is held outside the page, a reload rebuilds the bridge but loses no
 * state.
 */
import type { Page } from '@playwright/test';
import type { TestEngine } from './engine';

interface Credential {
  hostToken: string;
  deviceId: string;
  label: string;
  wsUrl: string;
}

const unlinkedStatus = {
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

type MacStatus = typeof unlinkedStatus;

/**
 * Simulates the desktop app on a Mac: it adds its bridge to the page, keeps its state across
 * reloads, and reports to the engine. Call `open()` before you open the page.
 */
export class SimulatedDesktopApp {
  status: MacStatus;
  /** The functions that the page has called, with their arguments. */
  readonly calls: [name: string, ...values: unknown[]][] = [];

  /**
   * Private, because an instance is of use only after open has added the bridge to the page.
   */
  private constructor(
    private readonly page: Page,
    private readonly engine: TestEngine,
    start: Partial<MacStatus>,
  ) {
    this.status = { ...unlinkedStatus, ...start };
  }

  static async open(page: Page, engine: TestEngine, start: Partial<MacStatus> = {}) {
    const app = new SimulatedDesktopApp(page, engine, start);
    // Goes first, since the script below looks this function up when it runs in the page.
    await page.exposeFunction('callSimulatedDesktopApp', (name: string, ...values: unknown[]) =>
      app.handleCall(name, values),
    );
    // This function is sent to the page as text, so it can use nothing from the surrounding
    // module. It runs again on each load, with an empty set of listeners.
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
      const call = Reflect.get(window, 'callSimulatedDesktopApp') as (
        ...call: unknown[]
      ) => unknown;
      const bridge = {
        ...Object.fromEntries(
          names.map((name) => [name, (...values: unknown[]) => call(name, ...values)]),
        ),
        onStatusChange(listener: (status: unknown) => void) {
          listeners.add(listener);
          return () => listeners.delete(listener);
        },
      };
      const notifyListeners = (status: unknown) => {
        for (const listener of listeners) listener(status);
      };
      Object.assign(window, { tolvaMacBridge: bridge, notifySimulatedDesktopApp: notifyListeners });
    });
    return app;
  }

  /** Simulates a change on the Mac itself. */
  async change(fields: Partial<MacStatus>): Promise<MacStatus> {
    // The merge is shallow: a new tcc object replaces the old one as a whole.
    this.status = { ...this.status, ...fields };
    const { deviceId, paused, connected } = this.status;
    // The status text is derived, so a value passed in for it is overwritten. Being disconnected
    // outranks being paused: connected false with paused true still gives "disconnected".
    this.status.status = !connected ? 'disconnected' : paused ? 'paused' : 'connected';
    // Without a device id there is nothing to report on, so unlinking tells the engine nothing.
    if (deviceId) {
      const { viewEnabled, controlEnabled, tccValid, tcc } = this.status;
      const report = { online: connected, paused, viewEnabled, controlEnabled, tccValid, tcc };
      await this.engine.control({ do: 'mac-says', deviceId, report });
    }
    // The page may have no bridge yet, for example before its first load, and then nobody is
    // notified.
    await this.page.evaluate(
      (status) => Reflect.get(window, 'notifySimulatedDesktopApp')?.(status),
      this.status,
    );
    return this.status;
  }

  /**
   * Unlinks the app if its Mac was removed from the account, as the engine does with the real
   * app.
   */
  private async checkLink(): Promise<MacStatus> {
    const { deviceId } = this.status;
    if (!deviceId) return this.status;
    const { computers } = await this.engine.read<{ computers: { deviceId: string }[] }>(
      '/api/tolva-devices/computers',
    );
    // Goes by the engine's current list of computers, so a removal shows up the next time the page
    // asks for the status.
    const isLinked = computers.some((mac) => mac.deviceId === deviceId);
    return isLinked ? this.status : this.change({ deviceId: null, connected: false });
  }

  private handleCall(name: string, values: unknown[]): Promise<unknown> | unknown {
    // Status queries are answered before the recording, so the list of calls holds only the other
    // functions.
    if (name === 'getStatus') return this.checkLink();
    this.calls.push([name, ...values]);
    const [value] = values;
    switch (name) {
      case 'saveCredential': {
        // Linking also connects the app and ends a pause. The token and the socket address are not
        // kept.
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
        // Only reads the current permissions, in a flat object, and notifies nobody.
        return { tccValid: this.status.tccValid, ...this.status.tcc };
    }
  }
}
