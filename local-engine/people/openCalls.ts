import type { ServerResponse } from 'node:http';
import { type Way, wayOf } from '../base/http/door';

/** What each device is being answered right now: streams, and calls that still wait. */
export class OpenCalls {
  private readonly open = new Map<string, Set<ServerResponse>>();

  add(sessionId: string, response: ServerResponse): void {
    const calls = this.open.get(sessionId) ?? new Set();
    this.open.set(sessionId, calls.add(response));
    response.once('close', () => {
      calls.delete(response);
      if (calls.size === 0 && this.open.get(sessionId) === calls) this.open.delete(sessionId);
    });
  }

  /** Breaks them all off, but for the call that has asked for it. */
  end(sessionId: string, asking?: ServerResponse): void {
    for (const response of [...(this.open.get(sessionId) ?? [])]) {
      if (response !== asking) response.destroy();
    }
  }

  /** Whether the device is here, and by which way it came. */
  find(sessionId: string): { way: Way | null } | null {
    const [response] = this.open.get(sessionId) ?? [];
    return response ? { way: wayOf(response.socket) } : null;
  }
}
