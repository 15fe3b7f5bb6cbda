/*
 * Renders the rows about how a bot deals with its user: the approval mode, which expands to access
 * panels in place, and the notification switch. The approval part depends on the engine being
 * reachable, whereas the switch is shown in every phase. Flipping the switch goes through a local
 * hook that asks the browser for permission if needed, stores the choice per bot and reports a
 * blocked or unsupported browser as an engine notice.
 */
import { Bell, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import { effectiveApprovalMode } from '../../../engine/computerGuards';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { approvalModeLabel } from '../../../shell/engineState/session/approvalRules';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { Switch } from '../../../shell/kit/Switch';
import { useStore } from '../../../shell/kit/useStore';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isBotNotifyOn, setBotNotify } from '../notify/botNotify';

/**
 * Returns the browser's permission for notifications. Asks the user if no decision has been made
 * yet.
 */
async function requestPermission(): Promise<NotificationPermission | 'missing'> {
  // Without this check, reading Notification in a browser that lacks it would throw a
  // ReferenceError.
  if (!('Notification' in window)) return 'missing';
  // Once the user has decided, there is no new prompt. A rejected request is swallowed, and the
  // line below still reports the current state.
  if (Notification.permission === 'default') await Notification.requestPermission().catch(() => {});
  return Notification.permission;
}

function useNotifySwitch(botId: string) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The stored choice is read on mount only. Another botId needs a new instance, which the sheet
  // ensures by using bot.id as the key of ApprovalRows.
  const [isOn, setOn] = useState(() => isBotNotifyOn(botId));

  async function change(isEnabled: boolean): Promise<void> {
    // Switching off needs no permission; 'granted' here merely skips both notices below.
    const permission = isEnabled ? await requestPermission() : 'granted';
    // The choice is kept even if the browser refuses, so the switch is on and a notice explains
    // why nothing appears.
    setOn(isEnabled);
    setBotNotify(botId, isEnabled);
    if (permission === 'denied') {
      engine.setNotice(
        t('Уведомления заблокированы в браузере — разрешите их в настройках сайта.'),
      );
    } else if (permission === 'missing') {
      engine.setNotice(t('Этот браузер не поддерживает уведомления.'));
    }
  }
  return { isOn, change };
}

/** The bot's approval mode and permissions, and the switch for its notifications. */
export function ApprovalRows({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const [isAccessOpen, setAccessOpen] = useState(false);
  const notify = useNotifySwitch(bot.id);
  // Without the engine the bot's permissions are unknown.
  const isOnline = useStore(useWorkspace().engine, (state) => state.authPhase !== 'offline');
  return (
    <SettingsGroup title={t('Как он работает с вами')} testId="with-you">
      {isOnline && (
        <SettingsRow
          testId="before-acts"
          icon={<ShieldCheck />}
          label={t('Перед тем как {value0} действует', { value0: bot.name })}
          value={approvalModeLabel(effectiveApprovalMode(bot))}
          isExpanded={isAccessOpen}
          onClick={() => setAccessOpen(!isAccessOpen)}
        />
      )}
      {isOnline && isAccessOpen && (
        <div className="r18-inline-panel" data-r18-access-panel="">
          <Screen name="BotAccessLevel" props={{ bot }} />
          <Screen name="BotAccessPanel" props={{ bot }} />
        </div>
      )}
      <SettingsRow
        testId="notifications"
        icon={<Bell />}
        label={t('Уведомления')}
        sub={t('Когда бот закончил, а вкладка в фоне')}
        trailing={
          <Switch
            testId="notify"
            label={t('Уведомления')}
            checked={notify.isOn}
            onChange={notify.change}
          />
        }
      />
    </SettingsGroup>
  );
}
