/*
 * Shows the brand lions as a radio group of portraits and reports the picked id, leaving it to the
 * parent to change the look. LionPortrait feeds MascotAvatar with the lion's own colour and a
 * custom picture of kind `lion`, the same two values the studio stores on a choice, so the preview
 * does not depend on the bot's present colour.
 */
import type { CSSProperties } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { brandLion, brandLions, type LionId } from '../looks/catalogue';
import { MascotAvatar } from '../MascotAvatar';
import { ChoiceGroup } from './ChoiceGroup';

interface LionPickerProps {
  face: string;
  /**
   * Null when the look holds no lion: no button is marked then, and the first one takes the tab
   * stop.
   */
  chosen: LionId | null;
  size: number;
  onChoose: (lion: LionId) => void;
}

const lionIds = brandLions.map(({ id }) => id);
const brandTag = 'Tolva Lions';

export function LionPicker({ face, chosen, size, onChoose }: LionPickerProps) {
  const { t, language } = useI18n();
  const title = t('Фирменные львы Tolva');
  return (
    <section className="r19-lions" data-r19-lions="">
      <h3 data-lions-seq65="">
        {title}
        {language === 'ru' && <small>{brandTag}</small>}
      </h3>
      <ChoiceGroup
        label={title}
        className="r19-lions__grid"
        items={lionIds}
        chosen={chosen}
        onChoose={onChoose}
        itemAttribute="data-r19-lion-pick"
        itemClass="r19-lion"
        itemStyle={(id) => ({ '--r18-ring': brandLion(id).ring }) as CSSProperties}
        name={(id) => t(`avatar.lionTitle.${id}`)}
      >
        {(id) => (
          <>
            <LionPortrait face={face} id={id} size={size} />
            <span className="r19-lion__name">{t(`avatar.lion.${id}`)}</span>
          </>
        )}
      </ChoiceGroup>
    </section>
  );
}

/**
 * Built once, so each lion keeps the same `custom` object across renders; a literal in the JSX
 * would be a new one each time.
 */
const customById = new Map(brandLions.map(({ id }) => [id, { kind: 'lion', id } as const]));

function LionPortrait({ face, id, size }: { face: string; id: LionId; size: number }) {
  const { color } = brandLion(id);
  return <MascotAvatar face={face} color={color} custom={customById.get(id)} size={size} />;
}
