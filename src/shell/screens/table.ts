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

const missingScreens = {
  // Before and instead of the workspace.

  // Windows over it.

  // They draw nothing: each runs one hook of its area for as long as the workspace's root lives.

  // Small parts that stand among bots and threads.
  ChiefOfStaffBadge: null,

  // Parts of the settings that come from other areas.

  // Small parts of the chat.
};

type Screens = typeof firstScreens & typeof laterScreens & typeof missingScreens;
export type ScreenName = keyof Screens;

type Loader = () => Promise<object>;

/**
 * Every screen by its name. A new one joins by its import in `laterScreens` and leaves the missing
 * ones; the controls that lead to it appear by themselves. What it needs it takes from
 * `useWorkspace()`.
 */
export const screens: { [Name in ScreenName]?: Loader | null } = {
  ...firstScreens,
  ...missingScreens,
};

/** How a screen is loaded; null while there is none. */
export const loaderOf = (name: ScreenName): Loader | null =>
  screens[name] === undefined
    ? async () => (await import('./laterScreens')).laterScreens[name as keyof typeof laterScreens]()
    : screens[name];

type View<Name extends ScreenName> = Screens[Name] extends () => Promise<infer Module>
  ? Module[Name & keyof Module]
  : never;

/** What a screen is told about this one use of it. Nobody knows yet what one that is missing takes. */
export type ScreenProps<Name extends ScreenName> = Screens[Name] extends null
  ? object
  : View<Name> extends (props: infer Props) => unknown
    ? Props
    : object;

/** A control that leads to a screen is shown only when there is one. */
export const hasScreen = (name: ScreenName): boolean => screens[name] !== null;
