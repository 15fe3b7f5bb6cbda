import { X } from 'lucide-react';
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { useLayer } from '../../../shell/kit/useLayer';
import type { MascotLook } from '../../avatar/looks/defaultLook';
import { saveMascotLook, useBotLook } from '../../avatar/looks/lookStore';
import { MascotAvatar } from '../../avatar/MascotAvatar';
import { AvatarStudio } from '../../avatar/studio/AvatarStudio';
import './BotLookEditor.css';

interface BotLookEditorProps {
  bot: Pick<Bot, 'id' | 'name' | 'color'>;
  onClose: () => void;
  /** A prompt waits in the chat, which must come into view. */
  onLeaveForChat: () => void;
}

const findFirst = (card: HTMLElement) => card.querySelector<HTMLElement>('button');

/** Changes how a bot looks on this device. */
export function BotLookEditor({ bot, onClose, onLeaveForChat }: BotLookEditorProps) {
  const { t } = useI18n();
  const [look, setLook] = useState<MascotLook>(useBotLook(bot));
  const [hasFailed, setFailed] = useState(false);
  const card = useLayer(onClose, findFirst);
  const title = t('Изменить облик');

  const saveAnd = (leave: () => void) => () => {
    if (saveMascotLook(bot.id, look)) leave();
    else setFailed(true);
  };

  return (
    <div className="r18-actions r18-look-layer" data-r18-look-editor="">
      <button
        type="button"
        className="r18-layer__scrim"
        aria-label={t('Закрыть')}
        tabIndex={-1}
        onClick={onClose}
      />
      <div
        ref={card}
        className="r18-actions__card r18-look"
        role="dialog"
        aria-modal="true"
        aria-label={title}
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
            compact
            {...look}
            custom={look.custom}
            botName={bot.name}
            onFace={(face) => setLook(({ color }) => ({ face, color }))}
            onColor={(color) => setLook((now) => ({ ...now, color }))}
            onCustom={(custom) =>
              setLook(({ face, color }) => ({ face, color, ...(custom && { custom }) }))
            }
            onLeaveForChat={saveAnd(onLeaveForChat)}
          />
        </div>
        <footer className="r18-look__foot">
          {hasFailed && (
            <p className="form-error" role="alert">
              {t('Облик не сохранён: в хранилище браузера нет места. Выберите картинку поменьше.')}
            </p>
          )}
          <Button
            variant="primary"
            className="r18-cta"
            data-r18-look-save=""
            onClick={saveAnd(onClose)}
          >
            {t('Сохранить')}
          </Button>
        </footer>
      </div>
    </div>
  );
}
