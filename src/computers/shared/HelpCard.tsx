/*
 * Draws a card that asks the user to step in on one computer, with a button for its screen and one
 * for the log of the bot's steps. It keeps no state: both buttons hand the computer back to the
 * parent, and the live region lets screen readers announce changes inside it.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { StatusChip } from './ComputerStatusPill';
import { type ComputerRecord, computerRowTitle } from './computerRecord';

interface HelpCardProps {
  computer: ComputerRecord;
  onScreen: (computer: ComputerRecord) => void;
  onAudit: (computer: ComputerRecord) => void;
}

/** Shown while a bot waits for the user's help on a computer. */
export function HelpCard({ computer, onScreen, onAudit }: HelpCardProps) {
  const { t } = useI18n();
  return (
    <section className="t21-help" aria-live="polite" data-t21-help-card="">
      <StatusChip text={t('Нужна твоя помощь')} tone="orange" pulse />
      <p>{t('Бот остановился и ждёт тебя: {value0}', { value0: computerRowTitle(computer) })}</p>
      <div className="t21-actions">
        <Button variant="primary" data-t21-handover-open="" onClick={() => onScreen(computer)}>
          {t('Открыть экран и подтвердить')}
        </Button>
        <Button onClick={() => onAudit(computer)}>{t('Что делал бот')}</Button>
      </div>
    </section>
  );
}
