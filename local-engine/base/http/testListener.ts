import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';

/**
 * Base class for the servers that tests start. It listens on a free port and closes all
 * connections at the end.
 */
export class TestListener {
  constructor(protected readonly server: Server) {}

  async listen(): Promise<this> {
    await new Promise<void>((resolve) => this.server.listen(0, '127.0.0.1', resolve));
    return this;
  }

  get origin(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  get url(): string {
    return this.origin;
  }

  async stop(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((resolve) => this.server.close(resolve));
  }
}
