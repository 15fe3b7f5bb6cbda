/*
 * Maps screen names to dynamic imports, in two tiers. The first screens are listed here, and the
 * rest sit in a module that is itself imported on the first request for one of them. The type-only
 * import above the table keeps that module out of the initial load while its names still count in
 * `ScreenName`.
 */
import type { lazyScreens } from './lazyScreens';

const firstScreens = {
  PairingScreen: () => import('../../account/pairing/PairingScreen'),
  BotSidebar: () => import('../nav/sidebar/BotSidebar'),
  ThreadNavigator: () => import('../../chat/threads/navigator/ThreadNavigator'),
  ChatScreen: () => import('../../chat'),
  SplitStage: () => import('../../chat'),
  MobileInbox: () => import('../phone/inbox/MobileInbox'),
  SurfacePicker: () => import('../../computers/picker/SurfacePicker'),
  ModelPill: () => import('../../models/pill/ModelPill'),
  ChiefQuickActions: () => import('../../bots/manage/chief/ChiefQuickActions'),
  StarterTipCard: () => import('../../models/starter/StarterTipCard'),
};

type Screens = typeof firstScreens & typeof lazyScreens;
export type ScreenName = keyof Screens;

type Loader = () => Promise<object>;

/**
 * The screens by name. To add a screen, add its import to `lazyScreens`. The screen gets what it
 * needs from `useWorkspace()`.
 */
export const screens: { [Name in ScreenName]?: Loader } = { ...firstScreens };

/**
 * An entry in `screens` wins over the lazy table, so a loader assigned there replaces a lazy
 * screen too.
 */
export const getScreenLoader = (name: ScreenName): Loader =>
  screens[name] ??
  (async () => (await import('./lazyScreens')).lazyScreens[name as keyof typeof lazyScreens]());

/**
 * Picks the export named like the screen, which is how ChatScreen and SplitStage share one module.
 */
type View<Name extends ScreenName> = Screens[Name] extends () => Promise<infer Module>
  ? Module[Name & keyof Module]
  : never;

/** The props of a screen's component. */
export type ScreenProps<Name extends ScreenName> =
  View<Name> extends (props: infer Props) => unknown ? Props : object;
