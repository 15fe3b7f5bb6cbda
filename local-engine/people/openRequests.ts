import type { ServerResponse } from 'node:http';
import { type RemoteNetwork, remoteNetworkOf } from '../base/http/remoteListener';

/** The unfinished responses of each device: event streams and calls that still wait. */
export class OpenRequests {
  private readonly responses = new Map<string, Set<ServerResponse>>();

  add(sessionId: string, response: ServerResponse): void {
    const calls = this.responses.get(sessionId) ?? new Set();
    this.responses.set(sessionId, calls.add(response));
    response.once('close', () => {
      calls.delete(response);
      if (calls.size === 0 && this.responses.get(sessionId) === calls)
        this.responses.delete(sessionId);
    });
  }

  /** Aborts all requests of a session, except the one that asked for it. */
  abort(sessionId: string, currentResponse?: ServerResponse): void {
    for (const response of [...(this.responses.get(sessionId) ?? [])]) {
      if (response !== currentResponse) response.destroy();
    }
  }

  /**
   * Returns the network through which a device is connected, or null if the device is not
   * connected.
   */
  find(sessionId: string): { network: RemoteNetwork | null } | null {
    const [response] = this.responses.get(sessionId) ?? [];
    return response ? { network: remoteNetworkOf(response.socket) } : null;
  }
}
