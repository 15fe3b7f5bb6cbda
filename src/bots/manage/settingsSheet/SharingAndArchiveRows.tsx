/*
 * Renders the last groups of the bot's settings: sharing and access codes, the archive control,
 * and a way to the classic settings. Sharing rows close the sheet and then emit a page event that
 * names the view to open. The archive control gets the same close callback for when it has
 * finished.
 */
import { KeyRound, Settings2, Share2 } from 'lucide-react';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { canShare } from '../../../sharing/shareBot';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { Screen } from '../../../shell/screens/Screen';

interface SharingAndArchiveRowsProps {
  bot: Bot;
  /**
   * Has to be passed even when it is undefined; the group with the classic settings is then left
   * out.
   */
  onClassic: (() => void) | undefined;
  onClose: () => void;
}

export function SharingAndArchiveRows({ bot, onClassic, onClose }: SharingAndArchiveRowsProps) {
  const { t } = useI18n();
  // Returns a click handler. For a bot with the id 'a', the share row emits { view: 'share',
  // botId: 'a' }, whereas the access row leaves botId undefined because it is not about one bot.
  const openSharing = (view: 'share' | 'access', botId?: string) => () => {
    onClose();
    emitPageEvent('tolva:r19', { view, botId });
  };
  return (
    <>
      <SettingsGroup title={t('Доступ для других')} testId="share-r19">
        {canShare(bot) && (
          <SettingsRow
            testId="share-bot"
            icon={<Share2 />}
            label={t('Поделиться ботом')}
            sub={t('Семья, команда, клиент или аренда — ссылка в 3 клика')}
            onClick={openSharing('share', bot.id)}
          />
        )}
        <SettingsRow
          testId="access-console"
          icon={<KeyRound />}
          label={t('Коды и доступы')}
          onClick={openSharing('access')}
        />
      </SettingsGroup>
      <SettingsGroup testId="archive-676">
        <Screen name="ArchiveBotControl" props={{ bot, onArchived: onClose }} />
      </SettingsGroup>
      {onClassic && (
        <SettingsGroup testId="more">
          <SettingsRow
            testId="classic"
            icon={<Settings2 />}
            label={t('Все настройки бота')}
            sub={t('Диалоги, голос, папка, Vault, копия и архив')}
            onClick={onClassic}
          />
        </SettingsGroup>
      )}
    </>
  );
}
