export type SettingsAnchor = 'tolva-cloud' | 'byo-vps';

let pending: SettingsAnchor | null = null;

/** What the page with the computers brings into view when it opens next. */
export function setPendingSettingsAnchor(anchor: SettingsAnchor): void {
  pending = anchor;
}

export function takePendingSettingsAnchor(): SettingsAnchor | null {
  const anchor = pending;
  pending = null;
  return anchor;
}
