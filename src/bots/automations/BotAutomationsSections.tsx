import { CronSection } from './cron/CronSection';
import { HookSections } from './hooks/HookSections';
import { useCurrentBotId } from './useCurrentBotId';
import './BotAutomationsSections.css';

/** What wakes bots at exact times, and what else wakes the current one. */
export function BotAutomationsSections() {
  const botId = useCurrentBotId();
  return (
    <div className="auto590" data-auto590="">
      <CronSection botId={botId} />
      <HookSections botId={botId ?? ''} />
    </div>
  );
}
