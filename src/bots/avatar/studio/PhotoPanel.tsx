import { Camera, ImageUp } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { photoStyles } from '../looks/catalogue';
import { Choices } from './Choices';
import { PhotoButton } from './PhotoButton';
import { TwinSection } from './TwinSection';
import type { PhotoWork } from './usePhotoWork';

interface PhotoPanelProps {
  photo: PhotoWork;
  hasPhoto: boolean;
  colorName: string;
  botName: string;
  onPaste: (text: string) => boolean | Promise<boolean>;
  onReset: () => void;
  onLeaveForChat: (() => void) | undefined;
}

/** A photo as the face, with its treatment, or a twin that a bot draws of it. */
export function PhotoPanel({ photo, hasPhoto, onReset, ...twin }: PhotoPanelProps) {
  const { t } = useI18n();
  return (
    <section data-r18-twin="">
      <div className="r18-studio__buttons">
        <PhotoButton
          mark="data-r18-photo-upload"
          inputMark="data-r18-photo-input"
          isBusy={photo.isBusy}
          onFile={photo.read}
        >
          <ImageUp aria-hidden="true" />
          {t('Загрузить фото')}
        </PhotoButton>
        <PhotoButton
          mark="data-r18-photo-camera"
          inputMark="data-r18-camera-input"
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
          <Choices
            label={t('Оформление')}
            className="r18-studio__chips"
            marks={{ 'data-r18-photo-styles': '' }}
            items={photoStyles}
            chosen={photo.style}
            onChoose={photo.treat}
            itemMark="data-r18-photo-style"
            itemClass="r18-studio__pill"
          >
            {(style) => (
              <>
                <span className={`r18-studio__dot is-${style}`} />
                {t(`avatar.photo.${style}`)}
              </>
            )}
          </Choices>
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
