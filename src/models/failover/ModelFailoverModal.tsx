/*
 * Puts together the dialog for a bot's main model and backups. The useBotModels hook holds the
 * choices, the saving state and the outcome; the fields show its values and report changes to it,
 * and the button in the footer starts its save. Nothing is stored until that button is pressed.
 * The head also leads to renaming, sharing and the bot's settings.
 */
import { Settings, Share } from 'lucide-react';
import { useState } from 'react';
import { ChatMascot } from '../../bots';
import { BotNameForm } from '../../bots/manage/name/BotNameForm';
import { NameButton } from '../../bots/manage/name/NameButton';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { canShare, openShareSheet } from '../../sharing/shareBot';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { FailoverFields } from './FailoverFields';
import { SaveOutcome } from './SaveOutcome';
import { useBotModels } from './useBotModels';
import './ModelFailoverModal.css';

interface ModelFailoverModalProps {
  bot: Bot;
  onClose: () => void;
  /**
   * Without this callback, the button for connecting an AI is left out; the settings button
   * depends on the next one in the same way.
   */
  onConnectAI?: () => void;
  onOpenBotSettings?: () => void;
}

/** Selects the main model of a bot and the models that answer if it fails. */
export function ModelFailoverModal({
  bot,
  onClose,
  onConnectAI,
  onOpenBotSettings,
}: ModelFailoverModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const models = useBotModels(engine, bot);
  // Only controls whether the name form is shown. Naming is separate from the choice of models and
  // does not go through the save button.
  const [isNaming, setNaming] = useState(false);
  // Closes this dialog before it opens the share sheet, so the sheet does not appear on top of it.
  const share = () => {
    onClose();
    openShareSheet(bot.id);
  };
  // Saving needs a main model, so backups alone cannot be saved, and the button stays disabled
  // during a save to prevent a second one. The bot's id in the prefix keeps the field ids distinct
  // between bots.
  return (
    <AppModal
      title={<NameButton bot={bot} onClick={() => setNaming(true)} />}
      eyebrow={t('Модель и резервы')}
      onClose={onClose}
    >
      {isNaming && <BotNameForm bot={bot} onClose={() => setNaming(false)} />}
      <div className="failover-head">
        <ChatMascot bot={bot} size={40} />
        <p>{bot.description || t('Личный помощник')}</p>
        {onOpenBotSettings && (
          <Button size="sm" onClick={onOpenBotSettings}>
            <Settings aria-hidden="true" />
            {t('Настройки бота')}
          </Button>
        )}
        {canShare(bot) && (
          <Button size="sm" onClick={share}>
            <Share aria-hidden="true" />
            {t('Поделиться ботом · r19j')}
          </Button>
        )}
      </div>
      <FailoverFields
        idPrefix={`bot-${bot.id}`}
        primary={models.main}
        fallback={models.chain}
        onPrimary={models.chooseMain}
        onFallback={models.chooseBackups}
      />
      <SaveOutcome error={models.error} saved={models.isSaved ? t('Изменения сохранены') : null} />
      <footer className="dialog-actions">
        {onConnectAI && (
          <Button variant="ghost" onClick={onConnectAI}>
            {t('Подключить ИИ')}
          </Button>
        )}
        <Button variant="primary" disabled={!models.main || models.isSaving} onClick={models.save}>
          {models.isSaving && <Spinner />}
          {t('Сохранить модели')}
        </Button>
      </footer>
    </AppModal>
  );
}
