/*
 * Renders a row that emits `tolva:r19` with the view `explore`, and below it a button for entering
 * a code. Both call for `onBeforeOpen`, and the variant decides the layout of both.
 */
import { Compass } from 'lucide-react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../../shell/kit/Row';
import { HaveCodeButton } from './HaveCodeButton';
import './ShowcaseEntry.css';

interface ShowcaseEntryProps {
  variant: 'home' | 'sidebar';
  onBeforeOpen?: () => void;
}

/** Opens the showcase, or the dialog for access codes. */
export function ShowcaseEntry({ variant, onBeforeOpen }: ShowcaseEntryProps) {
  const { t } = useI18n();
  // The callback runs before the event is emitted, so the parent can react before the showcase is
  // asked to open.
  const explore = () => {
    onBeforeOpen?.();
    emitPageEvent('tolva:r19', { view: 'explore' });
  };
  const isSidebar = variant === 'sidebar';
  return (
    <div className={`r19-entry r19-entry--${variant}`} data-r19-entry={variant}>
      <Row
        isCompact={isSidebar}
        className="r18-row"
        data-r19-open-explore=""
        press={{ onClick: explore }}
        mark={<Compass size={isSidebar ? 16 : 18} aria-hidden="true" />}
        title={t('Витрина ботов')}
      />
      <HaveCodeButton onBeforeOpen={onBeforeOpen} isRow={isSidebar} />
    </div>
  );
}
