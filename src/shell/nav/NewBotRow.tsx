import { Plus } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../kit/Row';
import './NewBotRow.css';

interface NewBotRowProps {
  onCreate: (() => void) | undefined;
  /** How wide the faces above it are. */
  faceSize: number;
}

/** Ends a list of bots: newcomers read words before they try icons. */
export function NewBotRow({ onCreate, faceSize }: NewBotRowProps) {
  const { t } = useI18n();
  if (!onCreate) return null;
  const plus = (
    <span className="new-bot-row__plus" style={{ width: faceSize }}>
      <Plus aria-hidden="true" />
    </span>
  );
  return (
    <Row className="new-bot-row" press={{ onClick: onCreate }} mark={plus} title={t('Новый бот')} />
  );
}
