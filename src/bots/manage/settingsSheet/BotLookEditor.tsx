/*
 * Shows a window for changing a bot's avatar. The stored look seeds a draft, the studio edits that
 * draft, and the preview in the head is drawn from it. The draft reaches the store only through
 * the save button or when the studio leaves for the chat; closing the window drops it.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { IconButton } from '../../../shell/kit/IconButton';
import { Layer } from '../../../shell/kit/Layer';
import { saveMascotLook, useBotLook } from '../../avatar/looks/lookStore';
import { MascotAvatar } from '../../avatar/MascotAvatar';
import { AvatarStudio } from '../../avatar/studio/AvatarStudio';
import { useLookDraft } from '../../avatar/studio/useLookDraft';
import './BotLookEditor.css';

interface BotLookEditorProps {
  /**
   * Only these fields are needed, so a caller may pass less than a full bot.
   */
  bot: Pick<Bot, 'id' | 'name' | 'color'>;
  onClose: () => void;
  /** Called after a prompt was inserted into the chat, so that the parent shows the chat. */
  onLeaveForChat: () => void;
}

export function BotLookEditor({ bot, onClose, onLeaveForChat }: BotLookEditorProps) {
  const { t } = useI18n();
  const { look, studio } = useLookDraft(useBotLook(bot));
  // Set when the store refuses a save. It shows the error above the save button.
  const [hasFailed, setFailed] = useState(false);
  const title = t('Изменить облик');

  // Builds a click handler that saves first and goes on only after success. On failure next is not
  // called, so the window stays open with the draft intact and the user can choose a smaller
  // picture.
  const saveThen = (next: () => void) => () => {
    if (!saveMascotLook(bot.id, look)) return setFailed(true);
    next();
  };

  return (
    <Layer
      label={title}
      onClose={onClose}
      className="r18-actions r18-look-layer"
      dataAttributes={{ 'data-r18-look-editor': '' }}
      scrimClass="r18-layer__scrim"
      windowClass="r18-actions__card r18-look"
    >
      <div className="r18-look__head">
        <MascotAvatar {...look} size={96} className="r18-create__preview" />
        <div className="r18-look__words">
          <h2>{title}</h2>
          <p>{bot.name}</p>
        </div>
        <IconButton label={t('Закрыть')} onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </div>
      <div className="r18-look__scroll">
        <AvatarStudio
          {...studio}
          compact
          botName={bot.name}
          onLeaveForChat={saveThen(onLeaveForChat)}
        />
      </div>
      <footer className="r18-look__foot">
        {hasFailed && (
          <FormError>
            {t('Облик не сохранён: в хранилище браузера нет места. Выберите картинку поменьше.')}
          </FormError>
        )}
        <Button
          variant="primary"
          className="r18-cta"
          data-r18-look-save=""
          onClick={saveThen(onClose)}
        >
          {t('Сохранить')}
        </Button>
      </footer>
    </Layer>
  );
}
