/** What the link of this page asks to confirm. */
export type PairIntent = { kind: 'qr'; token: string } | { kind: 'code'; code: string };
