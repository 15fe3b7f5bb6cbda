export interface AppMemory {
  /** Long-term state that must be available synchronously, such as `localStorage`. */
  state: Map<string, unknown>;
  /** The content of `sessionStorage`, which lives as long as the page is open. */
  session: Map<string, string>;
  /** Whether the app has reloaded itself. */
  isReload: boolean;
  /** Stores the changes of both maps, so that they survive a reload. */
  persist(): void;
}

/**
 * Restores the app's state before its first script runs. After a reload the document still
 * contains the state from its first opening, so newer values are stored in the name of the frame.
 */
export function openAppMemory(page: Window, { opening, kept = '[]' }: DOMStringMap): AppMemory {
  const mark = `tolva ${opening} `;
  const isReload = page.name.startsWith(mark);
  const [state, session] = isReload
    ? JSON.parse(page.name.slice(mark.length))
    : [JSON.parse(kept), []];
  const memory = {
    state: new Map<string, unknown>(state),
    session: new Map<string, string>(session),
    isReload,
    persist() {
      if (opening) page.name = mark + JSON.stringify([[...memory.state], [...memory.session]]);
    },
  };
  return memory;
}
