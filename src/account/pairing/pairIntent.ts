/** What the pairing link of this page asks for. The user has to confirm it. */
export type PairIntent = { kind: 'qr'; token: string } | { kind: 'code'; code: string };
