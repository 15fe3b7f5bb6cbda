export interface ShareRequest {
  title: string;
  text: string;
  url: string;
  dialogTitle: string;
}

/** The functions of the phone app that the page can call. */
interface PhoneApp {
  /**
   * Missing if the page runs in a browser. The page then has an object with the same functions,
   * but without a connection of its own to the engine.
   */
  isNative?: boolean;
  surface?: unknown;
  /** The address under which other devices reach the engine, once it is known. */
  server?: URL | null;
  /** Resolves when localStorage contains the data of this server. */
  ready?: Promise<void>;
  share?: (request: ShareRequest) => Promise<unknown>;
  /** Opens the window that pairs the phone with a server. */
  openPairing?: () => void;
}

/** Returns the functions of the phone app, or undefined if the page runs in a browser. */
export function phoneApp(page: Window = window): PhoneApp | undefined {
  const app = (page as { TolvaPlatformAdapters?: PhoneApp }).TolvaPlatformAdapters;
  return app?.isNative ? app : undefined;
}
