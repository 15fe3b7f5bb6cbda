/*
 * Starts the page: loads the styles, then the start-up modules in parallel, and boots the
 * application once the first texts are there. If a step fails, the content of the `#start-failed`
 * template replaces the page.
 */
import './shell/theme/fonts.css';
import './shell/theme/tokens.css';
import './shell/theme/base.css';

const container = document.getElementById('root');

/**
 * Some browsers never answer the first IndexedDB request. The page then starts without it after
 * this time.
 */
const STORAGE_TIMEOUT_MS = 1000;

async function start(target: HTMLElement): Promise<void> {
  const [{ loadFirstTexts }, { bootApplication }, { backUpStorageWrites }] = await Promise.all([
    import('./i18n/loadTexts'),
    import('./shell/boot/bootApplication'),
    import('./engine/storageWriteBackup'),
  ]);
  const timeout = new Promise((resolve) => setTimeout(resolve, STORAGE_TIMEOUT_MS));
  // Only the storage backup has a time limit. The race does not cancel it, and a backup that fails
  // before the limit still fails the start.
  await Promise.all([loadFirstTexts(), Promise.race([backUpStorageWrites(), timeout])]);
  await bootApplication(target);
}

if (container) {
  start(container).catch(() => {
    const message = document.querySelector<HTMLTemplateElement>('#start-failed');
    if (message) container.replaceChildren(message.content.cloneNode(true));
  });
}
