/** The first 32 bits behind the point of a root. */
const fractionOf = (root: number): number => ((root - Math.floor(root)) * 2 ** 32) | 0;

/**
 * Trial division by the primes found so far. `every` is true for the empty list, so 2 gets in
 * first.
 */
const primes: number[] = [];
for (let next = 2; primes.length < 64; next += 1) {
  if (primes.every((prime) => next % prime !== 0)) primes.push(next);
}
/**
 * The root of 2 is 1.41421…, and its fraction gives 0x6a09e667, the first start word of SHA-256.
 */
const startState = primes.slice(0, 8).map((prime) => fractionOf(Math.sqrt(prime)));
const constants = primes.map((prime) => fractionOf(Math.cbrt(prime)));

const turn = (word: number, by: number): number => (word >>> by) | (word << (32 - by));

/** The bytes, a one bit, zeros up to a whole block, and the length in bits. */
function padMessage(text: string): DataView {
  const bytes = new TextEncoder().encode(text);
  // The 9 extra bytes are the marker and the 8-byte length: 55 bytes of text still fit one block
  // of 64, but 56 need two.
  const padded = new Uint8Array(Math.ceil((bytes.length + 9) / 64) * 64);
  padded.set(bytes);
  padded[bytes.length] = 0x80;
  const view = new DataView(padded.buffer);
  view.setBigUint64(padded.length - 8, BigInt(bytes.length) * 8n);
  return view;
}

function scheduleBlock(message: DataView, offset: number): number[] {
  // `DataView` reads and writes big-endian by default, the byte order that SHA-256 needs.
  const words = Array.from({ length: 16 }, (_, index) => message.getInt32(offset + index * 4));
  const at = (index: number) => words[index] as number;
  for (let index = 16; index < 64; index += 1) {
    const [early, late] = [at(index - 15), at(index - 2)];
    const earlyMix = turn(early, 7) ^ turn(early, 18) ^ (early >>> 3);
    const lateMix = turn(late, 17) ^ turn(late, 19) ^ (late >>> 10);
    // The sum stays exact as a double, and `| 0` wraps it to 32 bits.
    words.push((at(index - 16) + earlyMix + at(index - 7) + lateMix) | 0);
  }
  return words;
}

type State = [number, number, number, number, number, number, number, number];

function mixBlock(state: State, words: number[]): State {
  let [a, b, c, d, e, f, g, h] = state;
  words.forEach((word, index) => {
    const choice = (e & f) ^ (~e & g);
    const majority = (a & b) ^ (a & c) ^ (b & c);
    const first =
      h + (turn(e, 6) ^ turn(e, 11) ^ turn(e, 25)) + choice + (constants[index] as number) + word;
    const second = (turn(a, 2) ^ turn(a, 13) ^ turn(a, 22)) + majority;
    // The right side is built from the old values before any variable changes.
    [a, b, c, d, e, f, g, h] = [(first + second) | 0, a, b, c, (d + first) | 0, e, f, g];
  });
  const mixed = [a, b, c, d, e, f, g, h];
  // Adding the incoming state chains the blocks. The result is a new array, so `startState` stays
  // intact for later calls.
  return mixed.map((word, index) => (word + (state[index] as number)) | 0) as State;
}

/** For pages without a secure connection, where the browser offers no digest. */
export function sha256HexPure(text: string): string {
  const message = padMessage(text);
  let state = startState as State;
  for (let offset = 0; offset < message.byteLength; offset += 64) {
    state = mixBlock(state, scheduleBlock(message, offset));
  }
  // Words are signed, so `>>> 0` comes first: -1 becomes `ffffffff`. Padding keeps leading zeros,
  // for 64 characters in total.
  return state.map((word) => (word >>> 0).toString(16).padStart(8, '0')).join('');
}
