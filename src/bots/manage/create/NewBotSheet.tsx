/*
 * Shows the sheet in which a user names a new bot, picks its look and, if wanted, a role and a
 * preset. The text fields live in useNewBot and the look lives in useLookDraft; they meet on
 * submit, when bot.create gets the look both as it is and converted by toAppearance. A pending
 * intent can prefill the role or the preset on the first render, while the face starts out random.
 * From here the user can also go on to the classic form, which is handed the fields and the look
 * entered so far.
 */
import { ChevronRight, Dices } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import {
  autofillOffField,
  autofillOffForm,
  breakNameWords,
} from '../../../content/forms/autofillFields';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { FormError } from '../../../shell/kit/FormError';
import { IconButton } from '../../../shell/kit/IconButton';
import { SheetLayer } from '../../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../../shell/kit/SheetTopBar';
import { Spinner } from '../../../shell/kit/Spinner';
import { Screen } from '../../../shell/screens/Screen';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { mascotColor, mascotColors, mascotFaces } from '../../avatar/looks/catalogue';
import { faceLabel } from '../../avatar/looks/packFaces';
import { useMascotPack } from '../../avatar/looks/packStore';
import { MascotAvatar } from '../../avatar/MascotAvatar';
import { AvatarStudio } from '../../avatar/studio/AvatarStudio';
import { useLookDraft } from '../../avatar/studio/useLookDraft';
import { PresetSelect } from './PresetSelect';
import { takePendingCreateIntent } from './pendingCreateIntent';
import { type NewBotDraft, type NewBotFields, toAppearance, useNewBot } from './useNewBot';
import './NewBotSheet.css';

/**
 * Math.random stays below 1, so the index runs from 0 to length - 1: with 4 items, a draw of 0.99
 * gives 3.96, which is floored to 3. The list must not be empty, because the cast would then pass
 * off undefined as an Item. The comma in the type parameter keeps a .tsx parser from reading it as
 * a JSX tag.
 */
const pickRandom = <Item,>(items: readonly Item[]) =>
  items[Math.floor(Math.random() * items.length)] as Item;

const pickRandomFace = () => pickRandom(mascotFaces);
/**
 * A look stores the id of a colour and not the catalogue entry; mascotColor turns the id back into
 * the entry when the hex value is needed.
 */
const pickRandomColor = () => pickRandom(mascotColors).id;

/**
 * Returns the initial values for the form that another screen has set, such as a task or a
 * preset. They are used only once.
 */
function consumeCreateIntent(presets: { id: string }[]): Partial<NewBotFields> {
  // Taking the intent also clears it, so a sheet opened later starts without it.
  const intent = takePendingCreateIntent();
  if (!intent) return {};
  if ('task' in intent) return { role: intent.task };
  // An id that the given presets do not contain is dropped. The form then starts with the empty
  // presetId, instead of a value for which the select has no option.
  const isKnown = presets.some(({ id }) => id === intent.templateId);
  return isKnown ? { presetId: intent.templateId } : {};
}

interface NewBotSheetProps {
  onClose: () => void;
  /** Continues in the classic form. */
  onClassic?: (draft: NewBotDraft) => void;
}

/** The form for a new bot. Only the name is required. */
export function NewBotSheet({ onClose, onClassic }: NewBotSheetProps) {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  const pack = useMascotPack();
  // The initializer function matters: a plain call here would take the intent again on each
  // render. It also has to come before useNewBot, which uses the initial fields just for its first
  // state.
  const [initialFields] = useState(() => consumeCreateIntent(workspaceStore.get().presets));
  const bot = useNewBot(onClose, initialFields);
  // The first look has a random face but a fixed colour. The colour becomes random too once the
  // user shuffles.
  const { look, setLook, studio } = useLookDraft(() => ({
    face: pickRandomFace(),
    color: 'orange',
  }));
  // The React key of the avatar studio. Remounting the studio discards an edited photo, which
  // would otherwise replace the random face.
  const [shuffleCount, setShuffleCount] = useState(0);
  // The preview gets this value as the CSS variable --r18-tint, so its tint follows the selected
  // colour.
  const { hex } = mascotColor(look.color);
  const title = t('Новый бот');
  const nameLabel = breakNameWords(t('Имя вашего бота'));

  // Draws face and colour independently of each other and of the current look, so a shuffle can
  // return the same face or colour again.
  const shuffleLook = () => {
    setLook({ face: pickRandomFace(), color: pickRandomColor() });
    setShuffleCount(shuffleCount + 1);
  };

  // The submit button stands in the footer, outside the form element, and is tied to it by the id
  // r18-create-form; if the two ids differ, the button submits nothing. A name of spaces alone
  // counts as missing and keeps the button disabled. The sheet and its top bar close through
  // bot.close, which does nothing while a request runs.
  return (
    <SheetLayer
      label={title}
      className="r18-create-layer"
      testId="create-r18"
      onClose={bot.close}
      keepsInput
      footer={
        <footer className="r18-create__foot">
          <Button
            variant="primary"
            className="r18-cta"
            type="submit"
            form="r18-create-form"
            data-r18-create-submit=""
            disabled={bot.isBusy || !bot.isNamed}
          >
            {bot.isBusy && <Spinner />}
            {t('Создать')}
          </Button>
        </footer>
      }
    >
      <SheetTopBar
        title={title}
        onClose={bot.close}
        right={
          onClassic && (
            <Button
              variant="ghost"
              size="sm"
              data-r18-create-classic=""
              onClick={() => onClassic({ fields: bot.fields, look })}
            >
              {t('Дополнительно')}
            </Button>
          )
        }
      />
      <form
        id="r18-create-form"
        className="r18-create"
        {...autofillOffForm}
        onSubmit={(event) => bot.create(event, toAppearance(look), look)}
      >
        <div className="r18-create__preview" style={{ '--r18-tint': hex } as CSSProperties}>
          <MascotAvatar
            {...look}
            size={120}
            state={bot.isBusy ? 'working' : 'idle'}
            title={t(faceLabel(look.face, pack))}
            testId="create-preview-r18"
          />
          <IconButton
            variant="secondary"
            label={t('Случайная мордочка')}
            data-r18-shuffle=""
            onClick={shuffleLook}
          >
            <Dices aria-hidden="true" />
          </IconButton>
        </div>
        <div className="r18-create__words">
          <label className="visually-hidden" htmlFor="tolva-bot-title">
            {nameLabel}
          </label>
          <input
            {...autofillOffField('tolva-bot-title')}
            className="text-input"
            data-r18-autofocus=""
            data-r18-create-name=""
            placeholder={nameLabel}
            maxLength={80}
            value={bot.name}
            onChange={(event) => bot.change({ name: event.target.value })}
          />
          <label className="visually-hidden" htmlFor="tolva-bot-role">
            {breakNameWords(t('Роль бота'))}
          </label>
          <input
            {...autofillOffField('tolva-bot-role')}
            className="text-input"
            data-r18-create-role=""
            placeholder={breakNameWords(t('Чем он помогает (необязательно)'))}
            maxLength={80}
            value={bot.role}
            onChange={(event) => bot.change({ role: event.target.value })}
          />
        </div>
        <AvatarStudio
          key={shuffleCount}
          {...studio}
          botName={bot.name.trim()}
          onLeaveForChat={onClose}
        />
        <details
          className="r18-more"
          onToggle={(event) => event.currentTarget.scrollIntoView({ block: 'nearest' })}
        >
          <summary>
            {t('Больше настроек')}
            <ChevronRight size={16} aria-hidden="true" />
          </summary>
          <PresetSelect value={bot.presetId} onChange={(presetId) => bot.change({ presetId })} />
        </details>
        {bot.error && <FormError>{bot.error}</FormError>}
        <Screen
          name="HaveCodeButton"
          as="background"
          props={{ className: 'r19-have-code--create', onBeforeOpen: onClose }}
        />
      </form>
    </SheetLayer>
  );
}
