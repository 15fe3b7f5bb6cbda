import { installAutofillGuard } from '../../content/forms/autofillGuard';
import { watchToday } from '../../i18n/watchToday';
import { blockFileDrops } from './blockFileDrops';
import { registerServiceWorker } from './registerServiceWorker';

/** Starts what lasts as long as the page and is not needed for the first screen. */
export function startBackgroundWork(): void {
  // The development server has no service worker.
  if (import.meta.env.PROD) registerServiceWorker();
  installAutofillGuard(document);
  blockFileDrops(window);
  watchToday();
}
