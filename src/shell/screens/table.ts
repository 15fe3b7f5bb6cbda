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
 * from `useWorkspace()`. One that is null does not exist here.
 */
export const screens: { [Name in ScreenName]?: Loader | null } = { ...firstScreens };

/** How a screen is loaded; null while there is none. */
export const loaderOf = (name: ScreenName): Loader | null =>
  screens[name] === undefined
    ? async () => (await import('./laterScreens')).laterScreens[name as keyof typeof laterScreens]()
    : screens[name];

type View<Name extends ScreenName> = Screens[Name] extends () => Promise<infer Module>
  ? Module[Name & keyof Module]
  : never;

/** What a screen is told about this one use of it. */
export type ScreenProps<Name extends ScreenName> =
  View<Name> extends (props: infer Props) => unknown ? Props : object;

/** A control that leads to a screen is shown only when there is one. */
export const hasScreen = (name: ScreenName): boolean => screens[name] !== null;
