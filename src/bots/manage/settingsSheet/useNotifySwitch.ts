/*
 * Holds the state of a bot's notification switch and applies changes to it: permission first, then
 * the stored choice, then a notice if the browser blocks or lacks notifications.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { isBotNotifyOn, setBotNotify } from '../notify/botNotify';

/**
 * Returns the browser's permission for notifications. Asks the user if no decision has been made
 * yet.
 */
async function requestPermission(): Promise<NotificationPermission | 'missing'> {
  // Tested by name, since touching a missing Notification would throw.
  if (!('Notification' in window)) return 'missing';
  if (Notification.permission === 'default') await Notification.requestPermission().catch(() => {});
  return Notification.permission;
}

export function useNotifySwitch(botId: string) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Read once on mount, so a component that changes its botId needs a key to get the other bot's
  // choice.
  const [isOn, setOn] = useState(() => isBotNotifyOn(botId));

  async function change(isEnabled: boolean): Promise<void> {
    // Only switching on may prompt.
    const permission = isEnabled ? await requestPermission() : 'granted';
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
