import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** Answers at once, also on pages without https, where the browser has no digest of its own. */
export const sha256Hex = (text: string): string => bytesToHex(sha256(utf8ToBytes(text)));
