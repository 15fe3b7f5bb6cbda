import { AppTriggersSection } from './AppTriggersSection';
import './HookSections.css';
import { WebhooksSection } from './WebhooksSection';

/** What wakes a bot besides the clock. */
export function HookSections({ botId }: { botId: string }) {
  return (
    <>
      <WebhooksSection botId={botId} />
      <AppTriggersSection botId={botId} />
    </>
  );
}
