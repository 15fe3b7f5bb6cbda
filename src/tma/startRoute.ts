export type TabId = 'chat' | 'tasks' | 'screens' | 'canvas' | 'more';

/** What a link into the Mini App asks to see first. */
export interface StartRoute {
  tab: TabId;
  kind?: 'screen' | 'canvas' | 'bot' | 'connectors';
  id?: string;
}

const pages: Record<string, StartRoute> = {
  tasks: { tab: 'tasks' },
  connectors: { tab: 'more', kind: 'connectors' },
  screens: { tab: 'screens' },
  canvas: { tab: 'canvas' },
};

const things = {
  screen: 'screens',
  canvas: 'canvas',
  bot: 'chat',
} as const;

export function routeStartParam(startParam: string): StartRoute {
  if (Object.hasOwn(pages, startParam)) return pages[startParam] as StartRoute;
  const [, kind, id] = /^(screen|canvas|bot)_([A-Za-z0-9_-]{1,128})$/.exec(startParam) ?? [];
  if (!kind || !id) return { tab: 'chat' };
  const thing = kind as keyof typeof things;
  return { tab: things[thing], kind: thing, id };
}
