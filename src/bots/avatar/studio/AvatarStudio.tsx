/*
 * Edits the look of one bot: its face, colour and optional custom picture are held by the parent
 * and changed through onFace, onColor and onCustom. Only the open tab and the error text are local
 * state here, while the pack comes from a store that is not tied to this bot. The tab decides
 * which panel stands below the rows of lions and styles. Photo work goes through usePhotoEditor,
 * which gets the same setError, and choosing a lion, a pack or a drawing resets that editor before
 * the picture is replaced.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { FormError } from '../../../shell/kit/FormError';
import { brandLion, type ColorId, type FaceId, type LionId, mascotColor } from '../looks/catalogue';
import type { MascotCustom } from '../looks/defaultLook';
import { setMascotPack, useMascotPack } from '../looks/packStore';
import { sanitizeAvatarSvg } from '../looks/sanitizeAvatarSvg';
import { ColorPicker } from './ColorPicker';
import { CustomPanel } from './CustomPanel';
import { LionPicker } from './LionPicker';
import { PackPanel } from './PackPanel';
import { PhotoPanel } from './PhotoPanel';
import { type StyleChoice, StylePicker } from './StylePicker';
import { usePhotoEditor } from './usePhotoEditor';
import './AvatarStudio.css';

export interface AvatarStudioProps {
  /** The edited look. The parent component holds and stores it. */
  face: FaceId;
  color: ColorId;
  custom: MascotCustom | undefined;
  onFace: (face: FaceId) => void;
  onColor: (color: ColorId) => void;
  /**
   * Undefined removes the custom picture, so that the face is shown again.
   */
  onCustom: (custom: MascotCustom | undefined) => void;
  botName: string;
  compact?: boolean;
  /** Called after a prompt was inserted into the bot's chat. */
  onLeaveForChat?: () => void;
}

type Tab = 'pack' | 'photo' | 'custom' | 'lion';

/**
 * The tab that belongs to each kind of custom picture; only `svg` has a tab of another name.
 */
const tabs = { lion: 'lion', photo: 'photo', svg: 'custom' } as const;

export function AvatarStudio({
  face,
  color,
  custom,
  onFace,
  onColor,
  onCustom,
  botName,
  compact = false,
  onLeaveForChat,
}: AvatarStudioProps) {
  const { t } = useI18n();
  const pack = useMascotPack();
  // The argument counts on the first render only, so a later change of `custom` by the parent does
  // not move the tab.
  const [tab, setTab] = useState<Tab>(custom ? tabs[custom.kind] : 'pack');
  const [error, setError] = useState('');
  const photo = usePhotoEditor({ custom, colorHex: mascotColor(color).hex, onCustom, setError });
  const size = compact ? 40 : 52;

  // The face stays in the look while a custom picture covers it, so clearing `custom` is enough to
  // bring it back.
  const showFaces = () => {
    photo.reset();
    onCustom(undefined);
    setTab('pack');
  };
  const chooseLion = (id: LionId) => {
    photo.reset();
    setError('');
    setTab('lion');
    onCustom({ kind: 'lion', id });
    // This overwrites the bot's colour, and the previous one is not remembered.
    onColor(brandLion(id).color);
  };
  const chooseStyle = (style: StyleChoice) => {
    // Opening one of these panels leaves the current picture alone; it is replaced only once a new
    // one is ready or a pack is chosen.
    if (style === 'photo' || style === 'custom') {
      setTab(style);
      return;
    }
    showFaces();
    setMascotPack(style);
  };

  // Sends image data URLs to the photo editor and SVG text to the sanitizer, and refuses anything
  // else. The result tells the caller whether the text was taken; a refused drawing leaves the
  // current picture in place.
  const paste = async (text: string): Promise<boolean> => {
    setError('');
    if (/^data:image\/(?:png|jpeg|webp);base64,/.test(text)) {
      photo.setStyle('original');
      const isLoaded = await photo.read(text);
      // The tab changes only after a successful read, so after a failed one the panel in use stays
      // open.
      if (isLoaded) setTab('photo');
      return isLoaded;
    }
    // The pattern is anchored at the start, so text with an XML declaration ahead of the tag is
    // refused too.
    if (!/^<svg[\s>]/i.test(text)) {
      setError(t('Вставьте SVG-код или картинку data:image (PNG, JPEG, WebP).'));
      return false;
    }
    const svg = sanitizeAvatarSvg(text);
    if (!svg) {
      setError(t('Этот SVG не прошёл проверку безопасности.'));
      return false;
    }
    photo.reset();
    onCustom({ kind: 'svg', svg });
    return true;
  };

  const panelProps = {
    colorName: t(`avatar.color.${color}`),
    botName,
    onPaste: paste,
    onReset: showFaces,
    onLeaveForChat,
  };
  // A lion belongs to no style, so null leaves the style row without a marked button.
  const chosenStyle = tab === 'pack' ? pack : tab === 'lion' ? null : tab;
  return (
    <div
      className={compact ? 'r18-studio r18-studio--compact' : 'r18-studio'}
      data-r18-studio={tab}
    >
      <LionPicker
        face={face}
        chosen={custom?.kind === 'lion' ? custom.id : null}
        size={size}
        onChoose={chooseLion}
      />
      <StylePicker face={face} color={color} chosen={chosenStyle} onChoose={chooseStyle} />
      <p className="r18-studio__note">
        {t('Стиль у всех ботов один. Лев или фото — только у этого бота.')}
      </p>
      {tab === 'pack' && (
        <PackPanel pack={pack} face={face} color={color} size={size} onChoose={onFace} />
      )}
      {tab === 'photo' && (
        <PhotoPanel photo={photo} hasPhoto={custom?.kind === 'photo'} {...panelProps} />
      )}
      {tab === 'custom' && (
        <CustomPanel hasSvg={custom?.kind === 'svg'} isBusy={photo.isBusy} {...panelProps} />
      )}
      {error && (
        <FormError key={error} data-r18-studio-error="">
          {error}
        </FormError>
      )}
      <ColorPicker color={color} checkSize={compact ? 13 : 14} onChoose={onColor} />
    </div>
  );
}
