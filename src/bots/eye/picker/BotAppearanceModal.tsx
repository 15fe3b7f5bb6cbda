/*
 * Lets the user pick a new look for a bot and saves it through the workspace's engine. The picker
 * reports each choice to local state, and submitting the form sends the look to the engine. The
 * dialog closes itself when the engine answers true; otherwise it stays open with the choice
 * intact, and an error appears as an alert.
 */
import { Save } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { BotAppearance } from '../../../engine/botAppearance';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { resolveEyeLook } from '../model/resolveEyeLook';
import { EyeAppearancePicker } from './EyeAppearancePicker';
import './BotAppearanceModal.css';

interface BotAppearanceModalProps {
  bot: Bot;
  /** The eye that the bot list selected for the bot. */
  fallback?: BotAppearance | undefined;
  onClose: () => void;
}

export function BotAppearanceModal({ bot, fallback, onClose }: BotAppearanceModalProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Stays null until the user picks something, so until then the look follows the props.
  const [chosen, setLook] = useState<BotAppearance | null>(null);
  // The user's choice comes first, then the look resolved from the bot and the fallback, then gold
  // with variant 0, so the picker has a complete look to show.
  const look = chosen ?? resolveEyeLook(bot, fallback) ?? { family: 'gold', variant: 0 };
  const { running, run, error } = useAction();
  const isSaving = running !== null;

  const save = (event: FormEvent) => {
    // The browser would otherwise submit the form itself and load a new page.
    event.preventDefault();
    run('saving', async () => {
      // A result of false leaves the dialog open, so the user can try again without choosing anew.
      if (await engine.saveAppearance(bot.id, look)) onClose();
    });
  };

  return (
    <AppModal
      title={bot.name}
      eyebrow={t('Форма и цвет ассистента')}
      className="create-bot-modal bot-appearance-modal"
      onClose={() => {
        // Cancel is disabled during saving, but the modal's own close control still calls this, so
        // the check has to be here too.
        if (!isSaving) onClose();
      }}
    >
      <form onSubmit={save}>
        <EyeAppearancePicker seed={bot.id || bot.name} value={look} onChange={setLook} />
        {error && (
          <p className="bot-appearance-modal__error" role="alert">
            {error}
          </p>
        )}
        <footer className="dialog-actions">
          <Button variant="ghost" disabled={isSaving} onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant="primary" type="submit" disabled={isSaving}>
            {isSaving ? <Spinner /> : <Save aria-hidden="true" />}
            {t('Сохранить Tolva')}
          </Button>
        </footer>
      </form>
    </AppModal>
  );
}
