/*
 * Shows the webhooks of a bot above its app triggers; each section keeps its own list and form.
 */
import { AppTriggersSection } from './AppTriggersSection';
import './TriggerSections.css';
import { WebhooksSection } from './WebhooksSection';

export function TriggerSections({ botId }: { botId: string }) {
  return (
    <>
      <WebhooksSection botId={botId} />
      <AppTriggersSection botId={botId} />
    </>
  );
}
