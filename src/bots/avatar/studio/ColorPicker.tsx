/*
 * Offers the mascot colours as a radio group and reports the clicked id through onChoose. The
 * current colour comes in as a prop, so the check mark moves only when the parent passes a new
 * one.
 */
import { Check } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { type ColorId, mascotColor, mascotColors } from '../looks/catalogue';
import { ChoiceGroup } from './ChoiceGroup';

interface ColorPickerProps {
  color: ColorId;
  checkSize: number;
  onChoose: (color: ColorId) => void;
}

/**
 * Mapped once at module load, so the swatches follow the catalogue's order and the array stays the
 * same across renders.
 */
const colorIds = mascotColors.map(({ id }) => id);

export function ColorPicker({ color, checkSize, onChoose }: ColorPickerProps) {
  const { t } = useI18n();
  const title = t('Цвет бота');
  return (
    <section className="r18-studio__color">
      <h3>{title}</h3>
      <ChoiceGroup
        label={title}
        className="r18-studio__swatches"
        dataAttributes={{ 'data-r18-colors': '' }}
        items={colorIds}
        chosen={color}
        onChoose={onChoose}
        itemAttribute="data-r18-color"
        itemClass="r18-studio__swatch"
        itemStyle={(id) => ({ '--swatch': mascotColor(id).hex }) as CSSProperties}
        name={(id) => t(`avatar.color.${id}`)}
      >
        {(id) => id === color && <Check size={checkSize} strokeWidth={3} aria-hidden="true" />}
      </ChoiceGroup>
    </section>
  );
}
