export type TabId = 'chat' | 'tasks' | 'screens' | 'canvas' | 'more';

/** The tab, and optionally the item, that a link into the Mini App opens. */
export interface StartRoute {
  tab: TabId;
  kind?: 'screen' | 'canvas' | 'bot' | 'connectors';
  id?: string;
}

const routes: Record<string, StartRoute> = {
  tasks: { tab: 'tasks' },
  connectors: { tab: 'more', kind: 'connectors' },
  screens: { tab: 'screens' },
  canvas: { tab: 'canvas' },
};

const tabsByKind = {
  screen: 'screens',
  canvas: 'canvas',
  bot: 'chat',
} as const;

export function routeStartParam(startParam: string): StartRoute {
  if (Object.hasOwn(routes, startParam)) return routes[startParam] as StartRoute;
  const [, kind, id] = /^(screen|canvas|bot)_([A-Za-z0-9_-]{1,128})$/.exec(startParam) ?? [];
  if (!kind || !id) return { tab: 'chat' };
  const routeKind = kind as keyof typeof tabsByKind;
  return { tab: tabsByKind[routeKind], kind: routeKind, id };
}
