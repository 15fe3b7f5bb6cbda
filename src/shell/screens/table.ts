import type { laterScreens } from './laterScreens';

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

type Screens = typeof firstScreens & typeof laterScreens;
export type ScreenName = keyof Screens;

type Loader = () => Promise<object>;

/**
 * The screens by their names. A new one joins by its import in `laterScreens`, and takes what it needs
 * from `useWorkspace()`.
 */
export const screens: { [Name in ScreenName]?: Loader } = { ...firstScreens };

/** How a screen is loaded. */
export const loaderOf = (name: ScreenName): Loader =>
  screens[name] ??
  (async () => (await import('./laterScreens')).laterScreens[name as keyof typeof laterScreens]());

type View<Name extends ScreenName> = Screens[Name] extends () => Promise<infer Module>
  ? Module[Name & keyof Module]
  : never;

/** What a screen is told about this one use of it. */
export type ScreenProps<Name extends ScreenName> =
  View<Name> extends (props: infer Props) => unknown ? Props : object;
