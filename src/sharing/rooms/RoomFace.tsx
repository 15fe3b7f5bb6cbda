import type { RoomPerson } from '../../engine/records/roomTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { initials } from './roomRules';
import './RoomFace.css';

type AvatarPerson = Pick<RoomPerson, 'name'> & Partial<RoomPerson>;

/** The initials of a person, with a dot if the person is online. */
export function RoomFace({ person, size = 28 }: { person: AvatarPerson; size?: number }) {
  const { t } = useI18n();
  const { name, role, online } = person;
  return (
    <span
      className={role === 'concierge' ? 'r20a-face r20a-face--concierge' : 'r20a-face'}
      style={{ width: size, height: size, fontSize: Math.round(size * 0.4) }}
      role="img"
      title={name}
      aria-label={online ? t('r20a.online', { name }) : name}
    >
      {initials(name)}
      {online && <i />}
    </span>
  );
}

/**
 * The initials of a bot. They are hidden from screen readers, because the bot's name is next to
 * them.
 */
export function RoomBotFace({ name, size = 28 }: { name: string; size?: number }) {
  return (
    <span
      className="r20a-face r20a-face--bot"
      style={{ width: size, height: size, fontSize: Math.round(size * 0.4) }}
      aria-hidden="true"
    >
      {initials(name)}
    </span>
  );
}
