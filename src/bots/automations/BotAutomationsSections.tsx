/*
 * Shows the cron section above the trigger sections for one bot; without a bot id, the cron
 * section can't start a new entry.
 */
import { CronSection } from './cron/CronSection';
import { TriggerSections } from './triggers/TriggerSections';
import { useCurrentBotId } from './useCurrentBotId';
import './BotAutomationsSections.css';

export function BotAutomationsSections() {
  const botId = useCurrentBotId();
  return (
    <div className="auto590" data-auto590="">
      <CronSection botId={botId} />
      <TriggerSections botId={botId ?? ''} />
    </div>
  );
}
