/*
 * Keeps the navigation and sidebar choices in device storage, one key per preference. Reading
 * turns missing or unknown texts into defaults, so callers get a complete object, while saving
 * accepts a partial change and leaves the other keys alone.
 */
import { deviceStorage } from '../../engine/deviceStorage';

export type NavigationMode = 'simple' | 'advanced';
export type SidebarColor = 'brass' | 'obsidian' | 'sage' | 'blue';

export const SIDEBAR_TOP_COLORS: Record<SidebarColor, string> = {
  brass: '#C9A96E',
  obsidian: '#36363c',
  sage: '#778c78',
  blue: '#728da8',
};

const keys = {
  mode: 'tolva-2b-navigation-mode',
  color: 'tolva-2b-sidebar-color',
  mainBot: 'tolva-2b-show-main-bot',
} as const;

export interface ShellPreferences {
  navigationMode: NavigationMode;
  sidebarColor: SidebarColor;
  showMainBot: boolean;
}

export function readShellPreferences(): ShellPreferences {
  const color = deviceStorage.read(keys.color) ?? '';
  // Own keys are checked because stored text such as 'constructor' would pass an `in` test through
  // the prototype.
  return {
    navigationMode: deviceStorage.read(keys.mode) === 'advanced' ? 'advanced' : 'simple',
    sidebarColor: Object.hasOwn(SIDEBAR_TOP_COLORS, color) ? (color as SidebarColor) : 'brass',
    showMainBot: deviceStorage.read(keys.mainBot) !== 'false',
  };
}

export function saveShellPreferences(change: Partial<ShellPreferences>): void {
  if (change.navigationMode) deviceStorage.write(keys.mode, change.navigationMode);
  if (change.sidebarColor) deviceStorage.write(keys.color, change.sidebarColor);
  // Compared with undefined because false is a real choice that a truthiness test would drop.
  if (change.showMainBot !== undefined) {
    deviceStorage.write(keys.mainBot, String(change.showMainBot));
  }
}
