/*
 * Lists the faces of the given pack as a radio group, drawn in the bot's current colour, and
 * passes the clicked one to onChoose. Both the items and their names depend on the pack, so
 * switching it changes the row.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import type { FaceId, PackId } from '../looks/catalogue';
import { faceLabel, isRolePack, packFaces } from '../looks/packFaces';
import { MascotAvatar } from '../MascotAvatar';
import { ChoiceGroup } from './ChoiceGroup';

interface PackPanelProps {
  pack: PackId;
  /**
   * If the pack does not list this face, no button is marked and the first one takes the tab stop.
   */
  face: FaceId;
  color: string;
  size: number;
  onChoose: (face: FaceId) => void;
}

export function PackPanel({ pack, face, color, size, onChoose }: PackPanelProps) {
  const { t } = useI18n();
  return (
    <section>
      <h3>{t(isRolePack(pack) ? 'Роль бота' : 'Мордочка')}</h3>
      <ChoiceGroup
        label={t('Мордочка')}
        className="r18-studio__faces"
        dataAttributes={{ 'data-r18-faces': '' }}
        items={packFaces(pack)}
        chosen={face}
        onChoose={onChoose}
        itemAttribute="data-r18-face"
        itemClass="r18-studio__face"
        name={(item) => t(faceLabel(item, pack))}
      >
        {(item) => <MascotAvatar face={item} color={color} packId={pack} size={size} />}
      </ChoiceGroup>
    </section>
  );
}
