export interface ShareRequest {
  title: string;
  text: string;
  url: string;
  dialogTitle: string;
}

/** What the phone app places beside the client. */
interface PhoneApp {
  /** Browsers have such a set as well, without a way of its own to the engine. */
  isNative?: boolean;
  surface?: unknown;
  /** Where others reach the engine of this page, as soon as that is known. */
  server?: URL | null;
  /** The page's storage holds what belongs to that server. */
  ready?: Promise<void>;
  share?: (request: ShareRequest) => Promise<unknown>;
  /** Shows the window in which the phone is paired with a server. */
  openPairing?: () => void;
}

/** Undefined in browsers. */
export function phoneApp(page: Window = window): PhoneApp | undefined {
  const app = (page as { TolvaPlatformAdapters?: PhoneApp }).TolvaPlatformAdapters;
  return app?.isNative ? app : undefined;
}
