import './shell/theme/fonts.css';
import './shell/theme/tokens.css';
import './shell/theme/base.css';
import { loadAllTexts, loadFirstTexts } from './i18n/loadTexts';

const container = document.getElementById('root');

// Texts, shell and chat load side by side.
const application = import('./shell/boot/bootApplication');
import('./chat').catch(() => {});

async function start(target: HTMLElement): Promise<void> {
  // Without its texts the page still works, in the language of their keys.
  await loadFirstTexts().catch(() => {});
  const { bootApplication } = await application;
  bootApplication(target);
  requestAnimationFrame(() => setTimeout(() => loadAllTexts().catch(() => {})));
}

if (container) {
  start(container).catch(() => {
    const message = document.querySelector<HTMLTemplateElement>('#start-failed');
    if (message) container.replaceChildren(message.content.cloneNode(true));
  });
}
