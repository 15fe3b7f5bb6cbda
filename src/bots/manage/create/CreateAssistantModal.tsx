/*
 * Shows the classic form for a new bot and combines the chosen eye with a look that was picked
 * earlier. The useNewBot hook holds the texts, the preset, the busy state and the error, and
 * creates the bot; this component holds only the eye's appearance. A draft fills the hook's fields
 * and gives the first appearance, and on submit its look is merged with the eye selected by then.
 * Without a draft, only the appearance is passed to the creation.
 */
import { useEffect, useRef, useState } from 'react';
import {
  autofillOffField,
  autofillOffForm,
  breakNameWords,
} from '../../../content/forms/autofillFields';
import { type BotAppearance, botColors } from '../../../engine/botAppearance';
import { useI18n } from '../../../i18n/I18nProvider';
import { AppModal } from '../../../shell/kit/AppModal';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { Spinner } from '../../../shell/kit/Spinner';
import { TextArea } from '../../../shell/kit/TextArea';
import { TextField } from '../../../shell/kit/TextField';
import { mascotFaces } from '../../avatar/looks/catalogue';
import { defaultMascotLook, type MascotLook } from '../../avatar/looks/defaultLook';
import { EyeAppearancePicker } from '../../eye/picker/EyeAppearancePicker';
import { OptionalLabel } from './OptionalLabel';
import { PresetSelect } from './PresetSelect';
import { type NewBotDraft, toAppearance, useNewBot } from './useNewBot';
import './CreateAssistantModal.css';

/** Changes the face and the colour of a look if another eye was selected. */
function applyAppearance(look: MascotLook, { family, variant }: BotAppearance): MascotLook {
  // Compares with the draft's own appearance to find out which half the user changed, so that an
  // untouched half keeps its exact value. Take an owl in pink with a custom lion: another family
  // changes the colour and leaves the owl and the lion, while another variant changes the face,
  // keeps pink and drops the lion. If neither changed, the result equals the draft's look.
  const before = toAppearance(look);
  // Only the colour of the default look is used, because the face depends on the variant below. A
  // variant that has no face in the catalogue keeps the previous face.
  const color =
    family === before.family ? look.color : defaultMascotLook('', botColors.get(family)).color;
  // Another face also replaces a lion or a photo.
  return variant === before.variant
    ? { ...look, color }
    : { face: mascotFaces[variant] ?? look.face, color };
}

interface CreateAssistantModalProps {
  onClose: () => void;
  /** What the user has already entered in the form of the current interface. */
  draft?: NewBotDraft;
}

/** The form for a new bot in the classic interface. It also has a description field. */
export function CreateAssistantModal({ onClose, draft }: CreateAssistantModalProps) {
  const { t } = useI18n();
  // The draft's fields are the starting values. The modal closes through the hook's close, while
  // the cancel button calls onClose directly and is therefore disabled while the bot is being
  // created.
  const bot = useNewBot(onClose, draft?.fields);
  // The function runs only at the first render, so a draft that changes later does not replace the
  // eye chosen in the open form. Without a draft the picker starts at gold, variant 0.
  const [appearance, setAppearance] = useState<BotAppearance>(() =>
    draft ? toAppearance(draft.look) : { family: 'gold', variant: 0 },
  );
  // Lets the effect below focus the input itself. It does so without scrolling, so the dialog does
  // not jump to the field.
  const nameField = useRef<HTMLInputElement>(null);
  // Moves the focus to the name field, because the modal focuses its first button when it opens.
  useEffect(() => nameField.current?.focus({ preventScroll: true }), []);
  const nameLabel = breakNameWords(t('Имя вашего бота'));

  return (
    <AppModal title={t('Новый ассистент')} className="create-bot-modal" onClose={bot.close}>
      <form
        className="create-bot-form"
        {...autofillOffForm}
        onSubmit={(event) =>
          bot.create(event, appearance, draft && applyAppearance(draft.look, appearance))
        }
      >
        <EyeAppearancePicker
          seed={bot.name.trim() || 'tolva-new-bot'}
          value={appearance}
          onChange={setAppearance}
        >
          <div className="create-bot-identity">
            <TextField
              {...autofillOffField('tolva-bot-title')}
              ref={nameField}
              label={nameLabel}
              placeholder={nameLabel}
              maxLength={80}
              value={bot.name}
              onChange={(event) => bot.change({ name: event.target.value })}
            />
            <TextField
              {...autofillOffField('tolva-bot-role')}
              label={<OptionalLabel>{breakNameWords(t('Роль бота'))}</OptionalLabel>}
              placeholder={t('Чем он помогает')}
              maxLength={80}
              value={bot.role}
              onChange={(event) => bot.change({ role: event.target.value })}
            />
            <TextArea
              {...autofillOffField('tolva-bot-about')}
              label={<OptionalLabel>{t('Описание')}</OptionalLabel>}
              placeholder={t('Задачи ассистента и рабочий контекст')}
              rows={2}
              value={bot.description}
              onChange={(event) => bot.change({ description: event.target.value })}
            />
          </div>
        </EyeAppearancePicker>
        <PresetSelect value={bot.presetId} onChange={(presetId) => bot.change({ presetId })} />
        <p className="create-bot-form__note">
          {t(
            'Будет создан один ассистент с выбранным пресетом. История и файлы из других систем сами не переносятся.',
          )}
        </p>
        {bot.error && <FormError>{bot.error}</FormError>}
        <footer className="dialog-actions">
          <Button variant="ghost" disabled={bot.isBusy} onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant="primary" type="submit" disabled={bot.isBusy || !bot.isNamed}>
            {bot.isBusy && <Spinner />}
            {t('Создать ассистента')}
          </Button>
        </footer>
      </form>
    </AppModal>
  );
}
