import { Plus } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../kit/Row';
import './NewBotRow.css';

interface NewBotRowProps {
  onCreate: (() => void) | undefined;
  /** The width in pixels of the avatars in the list above. */
  avatarSize: number;
}

/**
 * The last row of a bot list, which creates a bot. It has a text, because new users read texts
 * before they try icons.
 */
export function NewBotRow({ onCreate, avatarSize }: NewBotRowProps) {
  const { t } = useI18n();
  if (!onCreate) return null;
  const plus = (
    <span className="new-bot-row__plus" style={{ width: avatarSize }}>
      <Plus aria-hidden="true" />
    </span>
  );
  return (
    <Row className="new-bot-row" press={{ onClick: onCreate }} mark={plus} title={t('Новый бот')} />
  );
}
