import './shell/theme/fonts.css';
import './shell/theme/tokens.css';
import './shell/theme/base.css';

const container = document.getElementById('root');

async function start(target: HTMLElement): Promise<void> {
  const [{ loadFirstTexts }, { bootApplication }] = await Promise.all([
    import('./i18n/loadTexts'),
    import('./shell/boot/bootApplication'),
  ]);
  await loadFirstTexts();
  bootApplication(target);
}

if (container) {
  start(container).catch(() => {
    const message = document.querySelector<HTMLTemplateElement>('#start-failed');
    if (message) container.replaceChildren(message.content.cloneNode(true));
  });
}
