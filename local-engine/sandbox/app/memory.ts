export interface Memory {
  /** What the app keeps for long, as far as it must be there at once. */
  state: Map<string, unknown>;
  /** What lives as long as the page is open. */
  session: Map<string, string>;
  /** The app has loaded itself anew. */
  isReload: boolean;
  /** Holds on to what has changed in them. */
  hold(): void;
}

/**
 * What the app has kept, there before its first line. One that loads itself anew finds in its
 * document what was kept when it was opened, so the latest lies in the name of its frame.
 */
export function openMemory(page: Window, { opening, kept = '[]' }: DOMStringMap): Memory {
  const mark = `tolva ${opening} `;
  const isReload = page.name.startsWith(mark);
  const [state, session] = isReload
    ? JSON.parse(page.name.slice(mark.length))
    : [JSON.parse(kept), []];
  const memory = {
    state: new Map<string, unknown>(state),
    session: new Map<string, string>(session),
    isReload,
    hold() {
      if (opening) page.name = mark + JSON.stringify([[...memory.state], [...memory.session]]);
    },
  };
  return memory;
}
