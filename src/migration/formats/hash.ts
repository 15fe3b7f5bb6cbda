import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** Answers at once: the browser's own digest would cost a promise for each of 400,000 messages, and
 * is missing on pages without https. */
export const sha256Hex = (text: string): string => bytesToHex(sha256(utf8ToBytes(text)));

/** The hash of several texts that cannot run into each other. */
export const hashParts = (...parts: string[]): string => sha256Hex(parts.join('\0'));
