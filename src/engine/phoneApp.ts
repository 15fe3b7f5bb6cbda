export interface ShareRequest {
  title: string;
  text: string;
  url: string;
  dialogTitle: string;
}

/** The object that the phone app adds to the page. */
interface PhoneApp {
  /**
   * Absent in browsers. Their object has the same functions, but no connection of its own to the
   * engine.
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

/** Returns undefined in browsers. */
export function phoneApp(page: Window = window): PhoneApp | undefined {
  const app = (page as { TolvaPlatformAdapters?: PhoneApp }).TolvaPlatformAdapters;
  return app?.isNative ? app : undefined;
}
