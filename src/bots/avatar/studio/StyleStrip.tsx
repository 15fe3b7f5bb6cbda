/*
 * Draws a tab strip for choosing between the mascot packs, a photo and a custom character. The
 * pack tabs preview the current face and colour, while the last two show a fixed text and an
 * emoji. Nothing is stored here: `chosen` comes in from the caller and a new choice goes out
 * through `onChoose`.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { mascotPacks, type PackId } from '../looks/catalogue';
import { MascotAvatar } from '../MascotAvatar';
import { Choices } from './Choices';

export type StyleChoice = PackId | 'photo' | 'custom';

interface StyleStripProps {
  face: string;
  color: string;
  chosen: StyleChoice | null;
  onChoose: (style: StyleChoice) => void;
}

/**
 * Built once when the module loads, so the array keeps its identity between renders.
 */
const styles: StyleChoice[] = [...mascotPacks.map(({ id }) => id), 'photo', 'custom'];

export function StyleStrip({ face, color, chosen, onChoose }: StyleStripProps) {
  const { t } = useI18n();
  const draw = (style: StyleChoice) => {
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
    // The key of the label is built from the id, so a pack `x` needs a text under `avatar.pack.x`.
    return (
      <>
        <MascotAvatar face={face} color={color} packId={style} size={22} />
        {t(`avatar.pack.${style}`)}
      </>
    );
  };
  return (
    <Choices
      areTabs
      label={t('Стиль аватара')}
      className="r18-studio__styles"
      marks={{ 'data-r18-style-strip': '' }}
      items={styles}
      chosen={chosen}
      onChoose={onChoose}
      itemMark="data-r18-style-pill"
      itemClass="r18-studio__pill"
    >
      {draw}
    </Choices>
  );
}
