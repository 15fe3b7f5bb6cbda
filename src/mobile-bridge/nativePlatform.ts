/**
 * The native functions of the phone app. The app sets this object on the window before any script
 * runs. It does not exist in browsers.
 */
export interface NativePlatform {
  platform: 'ios' | 'android';
  /** Sends a request without cookies and without CORS restrictions. */
  http(request: NativeRequest): Promise<NativeResponse>;
  plugin: TolvaMobileNative;
  /**
   * Calls the listener once for each link that opens the app, including links from before the
   * call.
   */
  onAppLink(listener: (url: string) => void): void;
  onAppState(listener: (isActive: boolean) => void): void;
  network: {
    status(): Promise<{ connected: boolean; connectionType: string }>;
    onChange(listener: () => void): void;
  };
  /** All paths are relative to the app's data folder. */
  files: {
    makeFolder(path: string): Promise<void>;
    writeBase64(path: string, data: string): Promise<void>;
    writeText(path: string, text: string): Promise<void>;
    readBase64(path: string): Promise<string>;
    readText(path: string): Promise<string>;
    list(folder: string): Promise<string[]>;
  };
  haptics: {
    impact(style: 'light' | 'medium' | 'heavy'): Promise<void>;
    notify(kind: 'success' | 'warning' | 'error'): Promise<void>;
  };
  share: {
    canShare(): Promise<{ value: boolean }>;
    share(payload: { title?: string; text?: string; url?: string }): Promise<unknown>;
  };
  statusBar: {
    setStyle(style: 'dark'): Promise<void>;
    setBackground(color: string): Promise<void>;
  };
  hideSplash(): Promise<void>;
}

export interface NativeRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: Uint8Array<ArrayBuffer>;
  /** Both timeouts are in milliseconds. The read timeout restarts with every received chunk. */
  connectTimeout: number;
  readTimeout: number;
  /** Returns redirect responses instead of following them. */
  disableRedirects: boolean;
}

export interface NativeResponse {
  status: number;
  /** The URL of the final response. */
  url: string;
  /** The names are in lower case. */
  headers: Record<string, string>;
  body: Uint8Array<ArrayBuffer>;
}

export interface TolvaMobileNative {
  secureSet(entry: { key: string; value: string }): Promise<unknown>;
  secureGet(entry: { key: string }): Promise<{ value: string | null }>;
  secureDelete(entry: { key: string }): Promise<unknown>;
  biometricStatus(): Promise<{ available: boolean; biometryType: string }>;
  authenticateBiometric(prompt: { reason: string }): Promise<{
    ok: boolean;
    fallbackRequired?: boolean | null;
    cancelled?: boolean;
    reason?: string;
  }>;
  getPendingSharedItems(): Promise<{ items: unknown }>;
  acknowledgeSharedItem(item: { id: string }): Promise<unknown>;
}

/**
 * Removes the object from the window, so that untrusted content in the page cannot read the
 * phone's secure storage.
 */
export function consumeNativePlatform(page: Window): NativePlatform | null {
  const holder = page as { NativePlatform?: NativePlatform };
  const native = holder.NativePlatform ?? null;
  delete holder.NativePlatform;
  return native;
}
