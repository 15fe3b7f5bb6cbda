/** What the phone app lets its page do. The app places one such object on the window before any
 * script runs; browsers have none. */
export interface NativePlatform {
  platform: 'ios' | 'android';
  /** Asks outside the page's origin rules, and without any cookie. */
  http(request: NativeRequest): Promise<NativeAnswer>;
  plugin: TolvaMobileNative;
  /** Tells of each link that opens the app once, also of one that came before. */
  onAppLink(listener: (url: string) => void): void;
  onAppState(listener: (isActive: boolean) => void): void;
  network: {
    status(): Promise<{ connected: boolean; connectionType: string }>;
    onChange(listener: () => void): void;
  };
  /** All paths lie in the app's data folder. */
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
  /** Both in milliseconds; reading counts from the last piece that came. */
  connectTimeout: number;
  readTimeout: number;
  /** Hands the redirect itself back. */
  disableRedirects: boolean;
}

export interface NativeAnswer {
  status: number;
  /** The address that has answered in the end. */
  url: string;
  /** By their names in lower case. */
  headers: Record<string, string>;
  body: Uint8Array<ArrayBuffer>;
}

/** The app's own plugin. */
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

/** Takes the object off the window: it opens the phone's safe, and pages show what others write. */
export function takeNativePlatform(page: Window): NativePlatform | null {
  const holder = page as { NativePlatform?: NativePlatform };
  const native = holder.NativePlatform ?? null;
  delete holder.NativePlatform;
  return native;
}
