/*
 * Plays the device's side of passkey registration and sign-in without hardware. Both paths
 * describe the page and the use of the key, then wrap the result in the same response shape.
 * Registration hands out the public key, and later confirmations sign with the private key of the
 * same instance, so a test must keep the instance between the two.
 */
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { isoCBOR } from '@simplewebauthn/server/helpers';

interface Options {
  challenge: string;
  rpId?: string;
  rp?: { id: string };
}

const sha256 = (data: string | Uint8Array) => createHash('sha256').update(data).digest();
const PRESENT_AND_VERIFIED = 0x05;
const HAS_KEY = 0x40;

/** A simulated device with one passkey, which signs as the WebAuthn standard requires. */
export class TestAuthenticator {
  private readonly keys = generateKeyPairSync('ec', { namedCurve: 'P-256' });
  private readonly credentialId = randomBytes(16);
  private uses = 0;

  constructor(
    /** The origin of the page that requests the passkey. */
    readonly origin: string,
  ) {}

  get id(): string {
    return this.credentialId.toString('base64url');
  }

  register({ challenge, rp }: Options) {
    const { x = '', y = '' } = this.keys.publicKey.export({ format: 'jwk' });
    // A COSE key: type EC2, algorithm ES256, curve P-256, then the x and y coordinates as raw
    // bytes.
    const publicKey = new Map<number, number | Uint8Array>([
      [1, 2],
      [3, -7],
      [-1, 1],
      [-2, new Uint8Array(Buffer.from(x, 'base64url'))],
      [-3, new Uint8Array(Buffer.from(y, 'base64url'))],
    ]);
    // The order is fixed by WebAuthn: 37 bytes about the use, a 16-byte model id, the credential
    // id's length as two big-endian bytes (0, 16), the id, and the key.
    const authData = Buffer.concat([
      this.describeUse(rp?.id, PRESENT_AND_VERIFIED | HAS_KEY),
      Buffer.alloc(16),
      Buffer.from([0, this.credentialId.length]),
      this.credentialId,
      isoCBOR.encode(publicKey),
    ]);
    const attestation = new Map<string, string | Uint8Array | Map<string, string>>([
      ['fmt', 'none'],
      ['attStmt', new Map()],
      ['authData', new Uint8Array(authData)],
    ]);
    return this.answer({
      clientDataJSON: this.describePage('webauthn.create', challenge).toString('base64url'),
      attestationObject: Buffer.from(isoCBOR.encode(attestation)).toString('base64url'),
      transports: ['internal'],
    });
  }

  confirm({ challenge, rpId }: Options) {
    // Counts before describing the use, so registration reports 0 and the first confirmation 1. A
    // server may reject a counter that does not grow.
    this.uses += 1;
    const page = this.describePage('webauthn.get', challenge);
    const authData = this.describeUse(rpId, PRESENT_AND_VERIFIED);
    // The page's bytes are built once, because the hash signed here must match the bytes sent.
    const signed = Buffer.concat([authData, sha256(page)]);
    return this.answer({
      clientDataJSON: page.toString('base64url'),
      authenticatorData: authData.toString('base64url'),
      signature: sign('sha256', signed, this.keys.privateKey).toString('base64url'),
    });
  }

  private describePage(type: string, challenge: string): Buffer {
    return Buffer.from(JSON.stringify({ type, challenge, origin: this.origin }));
  }

  private describeUse(rpId = '', flags: number): Buffer {
    const counter = Buffer.alloc(4);
    counter.writeUInt32BE(this.uses);
    return Buffer.concat([sha256(rpId), Buffer.from([flags]), counter]);
  }

  private answer<Response>(response: Response) {
    const { id } = this;
    return { id, rawId: id, type: 'public-key', clientExtensionResults: {}, response };
  }
}
