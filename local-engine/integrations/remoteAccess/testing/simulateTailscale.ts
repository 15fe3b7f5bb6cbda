import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export const TAILNET_NAME = 'studio.tail1a2b.ts.net';
export const PHONE = '100.64.0.7';
export const LAPTOP = '100.64.0.8';

const runningStatus = {
  BackendState: 'Running',
  Self: { DNSName: `${TAILNET_NAME}.`, OS: 'linux', TailscaleIPs: ['100.64.0.1'] },
  Peer: {
    one: { OS: 'iOS', TailscaleIPs: [PHONE] },
    two: { OS: 'macOS', TailscaleIPs: [LAPTOP] },
  },
  CurrentTailnet: { Name: 'anna@example.test', MagicDNSEnabled: true },
};

/** Writes a certificate for a test server into the folder, as `key.pem` and `cert.pem`. */
export function createCertificate(folder: string, host: string): void {
  const place = ['-keyout', join(folder, 'key.pem'), '-out', join(folder, 'cert.pem')];
  const kind = ['-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes'];
  const name = ['-subj', `/CN=${host}`];
  execFileSync('openssl', ['req', ...kind, ...place, ...name], { stdio: 'ignore' });
}

/**
 * Writes a fake program `tailscale` into the folder, which must be on the PATH. Returns a
 * function that changes its status.
 */
export function simulateTailscale(folder: string): (state?: object) => void {
  mkdirSync(folder, { recursive: true });
  const program = join(import.meta.dirname, 'tailscale.mjs');
  const script = `#!/bin/sh\nexec "${process.execPath}" "${program}" "${folder}" "$@"\n`;
  writeFileSync(join(folder, 'tailscale'), script, { mode: 0o755 });
  createCertificate(folder, TAILNET_NAME);
  const writeStatus = (state: object = {}) =>
    writeFileSync(join(folder, 'status.json'), JSON.stringify({ ...runningStatus, ...state }));
  writeStatus();
  return writeStatus;
}
