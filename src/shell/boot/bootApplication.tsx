import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { preloadMarkdown } from '../../content/markdown/loaders';
import { setConnectorNamesLoader } from '../../engine/endpoints/connectorNames';
import { beginFirstScreen, loadAfterFirstScreen } from '../../engine/loading/firstScreen';
import { I18nProvider } from '../../i18n/I18nProvider';
import { createEngineState } from '../engineState/createEngineState';
import { restoreFocusToButtons } from '../kit/focusWhenEnabled';
import { AppRoot } from '../root/AppRoot';
import { loadScreen, Screen } from '../screens/Screen';
import { type PageEntry, readEntry } from './readEntry';

function renderRoot(entry: PageEntry): ReactNode {
  switch (entry.root) {
    case 'pairMac':
      return <Screen name="PairMacPage" props={{ userCode: entry.userCode }} />;
    case 'showcase':
      // With `as="window"`, `Screen` shows no placeholder while the page loads.
      return <Screen name="PublicShowcasePage" as="window" props={{ slug: entry.slug }} />;
    case 'telegram':
      return (
        <Screen name="TmaRoot" props={{ launch: entry.launch, app: <AppRoot {...entry.app} /> }} />
      );
    case 'app': {
      // The first request is on its way while the page renders.
      const engine = createEngineState();
      engine.start();
      return <AppRoot {...entry.app} startedEngine={engine} />;
    }
  }
}

async function loadConnectorNames(): Promise<void> {
  const { ensureAggregatorsLoaded } = await import('../../connectors/catalog/aggregators');
  await ensureAggregatorsLoaded();
}

/** Renders the page. Call it once. */
export async function bootApplication(container: HTMLElement): Promise<void> {
  const entry = readEntry(window);
  // Before the first request, so that the owner sees no sign-in page.
  if (entry.root === 'app' && entry.app.initialPairingCode) {
    const { becomeOwnerBrowser } = await import('../../engine/ownerBrowser');
    if (await becomeOwnerBrowser(entry.app.initialPairingCode)) entry.app.initialPairingCode = null;
  }
  if (entry.root === 'app') {
    beginFirstScreen();
    // The chat's code is in the first bundle. Loading it now keeps a placeholder out of the first
    // render.
    void loadScreen('ChatScreen');
  }
  restoreFocusToButtons();
  preloadMarkdown();
  setConnectorNamesLoader(loadConnectorNames);
  createRoot(container).render(
    <I18nProvider>
      {renderRoot(entry)}
      {entry.linkCode && (
        <Screen name="TmaLinkDialog" as="background" props={{ href: entry.linkCode }} />
      )}
    </I18nProvider>,
  );
  void loadAfterFirstScreen(() => import('./startBackgroundWork')).then((work) =>
    work.startBackgroundWork(),
  );
}
