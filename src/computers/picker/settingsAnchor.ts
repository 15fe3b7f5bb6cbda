export type SettingsAnchor = 'tolva-cloud' | 'byo-vps';

let pending: SettingsAnchor | null = null;

/** Sets the section that the computers settings page scrolls to when it opens next. */
export function setPendingSettingsAnchor(anchor: SettingsAnchor): void {
  pending = anchor;
}

export function takePendingSettingsAnchor(): SettingsAnchor | null {
  const anchor = pending;
  pending = null;
  return anchor;
}
