/*
 * Gives tests a `tailscale` command that reports a made-up network. The command is a small shell
 * script that hands its folder and arguments to a Node program, with the status and the
 * certificate lying in that same folder.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

export const TAILNET_NAME = 'studio.tail1a2b.ts.net';
export const PHONE = '100.64.0.7';
export const LAPTOP = '100.64.0.8';

/**
 * The name ends in a dot, which `readStatus` cuts off; `iOS` counts as a phone there, `macOS` does
 * not.
 */
const running = {
  BackendState: 'Running',
  Self: { DNSName: `${TAILNET_NAME}.`, OS: 'linux', TailscaleIPs: ['100.64.0.1'] },
  Peer: {
    one: { OS: 'iOS', TailscaleIPs: [PHONE] },
    two: { OS: 'macOS', TailscaleIPs: [LAPTOP] },
  },
  CurrentTailnet: { Name: 'anna@example.test', MagicDNSEnabled: true },
};

/** Puts `key.pem` and `cert.pem` into the folder, for a server that a test plays. */
export function certify(folder: string, host: string): void {
  const place = ['-keyout', join(folder, 'key.pem'), '-out', join(folder, 'cert.pem')];
  // `-nodes` leaves the key without a passphrase, so nothing has to be typed.
  const kind = ['-x509', '-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes'];
  const name = ['-subj', `/CN=${host}`];
  execFileSync('openssl', ['req', ...kind, ...place, ...name], { stdio: 'ignore' });
}

/** Puts a program `tailscale` into the folder, which belongs on the PATH. */
export function playTailscale(folder: string): (state?: object) => void {
  mkdirSync(folder, { recursive: true });
  const program = join(import.meta.dirname, 'tailscale.mjs');
  const script = `#!/bin/sh\nexec "${process.execPath}" "${program}" "${folder}" "$@"\n`;
  writeFileSync(join(folder, 'tailscale'), script, { mode: 0o755 });
  certify(folder, TAILNET_NAME);
  // Each call starts again from `running` and replaces whole top-level fields: `{ BackendState:
  // 'NeedsLogin' }` reads as `signed-out`, while a new `Self` has to bring its name and addresses
  // along.
  const set = (state: object = {}) =>
    writeFileSync(join(folder, 'status.json'), JSON.stringify({ ...running, ...state }));
  set();
  return set;
}
