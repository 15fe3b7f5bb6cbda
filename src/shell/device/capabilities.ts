/**
 * Holds the feature flags of the three layouts, each built on the one before: tablet spreads
 * mobile, and desktop spreads tablet. A value changed in mobile therefore reaches the other two
 * unless they set it themselves. The finished sets are frozen and looked up by mode in one record,
 * and toolActivityModeFor applies one of their flags to a display setting.
 */
export type SurfaceMode = 'mobile' | 'tablet' | 'desktop';

/**
 * The casts keep these two fields as unions; without them their type would widen to string.
 */
const mobile = {
  useBottomNav: true,
  showDesktopSidebar: false,
  showChatTabs: false,
  showRightSidePanel: false,
  showSimpleAdvancedSwitch: false,
  showCommandPalette: false,
  settingsLayout: 'mobile-compact-5' as 'mobile-compact-5' | 'desktop-full',
  showDesktopOverrideToggle: true,
  showComputerSetup: false,
  showDesktopInstallers: false,
  showVpsSshAdmin: false,
  showFullVaultSettings: false,
  showModelGroupsFailover: false,
  showStorageCleanup: false,
  showImportBackups: false,
  showDesktopUpdates: false,
  showSidebarColorSetting: false,
  showBotSkillBuilders: false,
  surfacePickerDefaultRec: 'auto' as 'auto' | 'local',
  allowLocalSurfaceWithoutOnlineHost: false,
  collapseToolActivityByDefault: true,
  useBottomSheets: true,
  keepChatCredentialCards: true,
  keepQrPairAndScanner: true,
  enableWebPush: false,
  composerVoiceFirst: false,
};

/**
 * Derived from the mobile set, so a new flag must be added there first. Setting an unknown flag
 * for another layout is a type error.
 */
export type SurfaceCapabilities = Readonly<typeof mobile>;

const tablet: SurfaceCapabilities = {
  ...mobile,
  useBottomNav: false,
  showDesktopSidebar: true,
  showChatTabs: true,
  showRightSidePanel: true,
  showSimpleAdvancedSwitch: true,
  showCommandPalette: true,
  settingsLayout: 'desktop-full',
  showDesktopOverrideToggle: false,
  showVpsSshAdmin: true,
  showFullVaultSettings: true,
  showModelGroupsFailover: true,
  showStorageCleanup: true,
  showImportBackups: true,
  showBotSkillBuilders: true,
  collapseToolActivityByDefault: false,
};

/**
 * Bottom sheets are on for tablets through the mobile set, and are turned off only here.
 */
const desktop: SurfaceCapabilities = {
  ...tablet,
  showComputerSetup: true,
  showDesktopInstallers: true,
  showDesktopUpdates: true,
  showSidebarColorSetting: true,
  surfacePickerDefaultRec: 'local',
  allowLocalSurfaceWithoutOnlineHost: true,
  useBottomSheets: false,
};

/**
 * The features of each layout. The objects are shared, because components compare them by
 * identity.
 */
export const SURFACE_CAPABILITIES: Readonly<Record<SurfaceMode, SurfaceCapabilities>> = {
  mobile: Object.freeze(mobile),
  tablet: Object.freeze(tablet),
  desktop: Object.freeze(desktop),
};

/** Returns how detailed the tool steps of an answer are shown. Phones collapse the details. */
export function toolActivityModeFor<Mode extends string>(
  mode: Mode,
  capabilities: SurfaceCapabilities,
): Mode | 'compact' {
  // With the mobile set "detailed" becomes "compact", while "hidden" passes unchanged with every
  // set.
  return mode === 'detailed' && capabilities.collapseToolActivityByDefault ? 'compact' : mode;
}
