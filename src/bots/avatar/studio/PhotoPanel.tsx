/*
 * Lays out the photo controls of the avatar studio: two pickers, the treatments of a photo and the
 * AI twin section below them. Both pickers hand their file to `photo.read`, and a chosen treatment
 * goes to `photo.changeStyle`, so pixels, filtering and encoding stay in the editor hook. The
 * panel holds no state of its own.
 */
import { Camera, ImageUp } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { photoStyles } from '../looks/catalogue';
import { ChoiceGroup } from './ChoiceGroup';
import { PhotoButton } from './PhotoButton';
import { TwinSection } from './TwinSection';
import type { PhotoEditor } from './usePhotoEditor';

interface PhotoPanelProps {
  photo: PhotoEditor;
  /**
   * The editor does not expose whether it holds pixels, and after a reload it has none although a
   * photo may be stored, so the caller decides this.
   */
  hasPhoto: boolean;
  colorName: string;
  botName: string;
  onPaste: (text: string) => boolean | Promise<boolean>;
  /**
   * The remove button calls this and not `photo.reset`, so dropping the editor's pixels is up to
   * the caller.
   */
  onReset: () => void;
  onLeaveForChat: (() => void) | undefined;
}

/**
 * `twin` collects the props that are not named here and passes them to `TwinSection` unchanged.
 */
export function PhotoPanel({ photo, hasPhoto, onReset, ...twin }: PhotoPanelProps) {
  const { t } = useI18n();
  return (
    <section data-r18-twin="">
      <div className="r18-studio__buttons">
        <PhotoButton
          dataAttribute="data-r18-photo-upload"
          inputDataAttribute="data-r18-photo-input"
          isBusy={photo.isBusy}
          onFile={photo.read}
        >
          <ImageUp aria-hidden="true" />
          {t('Загрузить фото')}
        </PhotoButton>
        <PhotoButton
          dataAttribute="data-r18-photo-camera"
          inputDataAttribute="data-r18-camera-input"
          isBusy={photo.isBusy}
          hasCamera
          onFile={photo.read}
        >
          <Camera aria-hidden="true" />
          {t('Камера')}
        </PhotoButton>
      </div>
      <p className="r18-studio__note">
        {t('Фото обрабатывается на этом устройстве и никуда не отправляется.')}
      </p>
      {hasPhoto && (
        <>
          <h3>{t('Оформление')}</h3>
          <ChoiceGroup
            label={t('Оформление')}
            className="r18-studio__chips"
            dataAttributes={{ 'data-r18-photo-styles': '' }}
            items={photoStyles}
            chosen={photo.style}
            onChoose={photo.changeStyle}
            itemAttribute="data-r18-photo-style"
            itemClass="r18-studio__pill"
          >
            {(style) => (
              <>
                <span className={`r18-studio__dot is-${style}`} />
                {t(`avatar.photo.${style}`)}
              </>
            )}
          </ChoiceGroup>
          <button
            type="button"
            className="r18-studio__link"
            data-r18-custom-reset=""
            onClick={onReset}
          >
            {t('Убрать фото')}
          </button>
        </>
      )}
      <TwinSection photo={photo} {...twin} />
    </section>
  );
}
