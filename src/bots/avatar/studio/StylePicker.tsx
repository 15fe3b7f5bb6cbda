/*
 * Shows the avatar styles as one strip of tabs, with the mascot packs before the photo and the
 * custom character. `renderStyle` supplies the content of a tab, and a press is reported through
 * `onChoose`. The caller owns the choice and passes it back as `chosen`.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { mascotPacks, type PackId } from '../looks/catalogue';
import { MascotAvatar } from '../MascotAvatar';
import { ChoiceGroup } from './ChoiceGroup';

export type StyleChoice = PackId | 'photo' | 'custom';

interface StylePickerProps {
  face: string;
  color: string;
  chosen: StyleChoice | null;
  onChoose: (style: StyleChoice) => void;
}

/**
 * Two packs `a` and `b` would give `a`, `b`, `photo`, `custom`.
 */
const styles: StyleChoice[] = [...mascotPacks.map(({ id }) => id), 'photo', 'custom'];

export function StylePicker({ face, color, chosen, onChoose }: StylePickerProps) {
  const { t } = useI18n();
  const renderStyle = (style: StyleChoice) => {
    if (style === 'photo') {
      return (
        <>
          {t('Фото / Двойник')}
          <span aria-hidden="true">📸</span>
        </>
      );
    }
    if (style === 'custom') {
      return (
        <>
          {t('Свой персонаж')}
          <span aria-hidden="true">✨</span>
        </>
      );
    }
    // Both other values have returned above, so TypeScript narrows `style` to `PackId` here, as
    // `packId` requires.
    return (
      <>
        <MascotAvatar face={face} color={color} packId={style} size={22} />
        {t(`avatar.pack.${style}`)}
      </>
    );
  };
  return (
    <ChoiceGroup
      isTabList
      label={t('Стиль аватара')}
      className="r18-studio__styles"
      dataAttributes={{ 'data-r18-style-strip': '' }}
      items={styles}
      chosen={chosen}
      onChoose={onChoose}
      itemAttribute="data-r18-style-pill"
      itemClass="r18-studio__pill"
    >
      {renderStyle}
    </ChoiceGroup>
  );
}
