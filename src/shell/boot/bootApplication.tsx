import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { preloadMarkdown } from '../../content/markdown/loaders';
import { setConnectorNamesLoad } from '../../engine/endpoints/connectorNames';
import { beginFirstScreen, loadLater } from '../../engine/loading/firstScreen';
import { I18nProvider } from '../../i18n/I18nProvider';
import { returnFocusToButtons } from '../kit/returnFocus';
import { AppRoot } from '../root/AppRoot';
import { loadScreen, Screen } from '../screens/Screen';
import { type Entry, readEntry } from './readEntry';

function drawRoot(entry: Entry): ReactNode {
  switch (entry.root) {
    case 'pairMac':
      return <Screen name="PairMacPage" props={{ userCode: entry.userCode }} />;
    case 'showcase':
      // As a window it waits for its texts, which are not among the first ones.
      return <Screen name="PublicShowcasePage" as="window" props={{ slug: entry.slug }} />;
    case 'telegram':
      return (
        <Screen name="TmaRoot" props={{ launch: entry.launch, app: <AppRoot {...entry.app} /> }} />
      );
    case 'app':
      return <AppRoot {...entry.app} />;
  }
}

async function loadConnectorNames(): Promise<void> {
  const { ensureAggregatorsLoaded } = await import('../../connectors/catalog/aggregators');
  await ensureAggregatorsLoaded();
}

/** Starts the page. Runs once. */
export function bootApplication(container: HTMLElement): void {
  const entry = readEntry(window);
  if (entry.root === 'app') {
    beginFirstScreen();
    // It is here already; the first picture shall have it, and not the place that waits for it.
    void loadScreen('ChatScreen');
  }
  returnFocusToButtons();
  preloadMarkdown();
  setConnectorNamesLoad(loadConnectorNames);
  createRoot(container).render(
    <I18nProvider>
      {drawRoot(entry)}
      {entry.linkCode && (
        <Screen name="TmaLinkDialog" as="background" props={{ href: entry.linkCode }} />
      )}
    </I18nProvider>,
  );
  // A page under development is served without a worker.
  if (import.meta.env.PROD) {
    void loadLater(() => import('./registerServiceWorker')).then((worker) =>
      worker.registerServiceWorker(),
    );
  }
  void loadLater(() => import('../../content/forms/autofillGuard')).then((guard) =>
    guard.installAutofillGuard(document),
  );
  void loadLater(() => import('./holdPage')).then(({ holdPage }) => holdPage(window));
}
