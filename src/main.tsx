import './shell/theme/fonts.css';
import './shell/theme/tokens.css';
import './shell/theme/base.css';

const container = document.getElementById('root');

/** Some browsers never answer to the first question for a database. */
const STORAGE_WITHIN = 1000;

async function start(target: HTMLElement): Promise<void> {
  const [{ loadFirstTexts }, { bootApplication }, { keepLatestWrites }] = await Promise.all([
    import('./i18n/loadTexts'),
    import('./shell/boot/bootApplication'),
    import('./engine/latestWrites'),
  ]);
  const late = new Promise((resolve) => setTimeout(resolve, STORAGE_WITHIN));
  await Promise.all([loadFirstTexts(), Promise.race([keepLatestWrites(), late])]);
  bootApplication(target);
}

if (container) {
  start(container).catch(() => {
    const message = document.querySelector<HTMLTemplateElement>('#start-failed');
    if (message) container.replaceChildren(message.content.cloneNode(true));
  });
}
