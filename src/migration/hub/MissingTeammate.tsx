/*
 * Asks what to do about a bot that is missing here. The choice lives in the parent: a click
 * reports the id, and the new prop marks the button and shows the confirmation.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { MissingBot } from './teamChoices';

const MAX_PLACES = 3;

const choices = [
  { id: 'later', text: 'mig.w2_missing_later', chosen: 'mig.w2_missing_later_on' },
  { id: 'skip', text: 'mig.w2_missing_skip', chosen: 'mig.w2_missing_skip_on' },
] as const;
type Choice = (typeof choices)[number]['id'];

interface MissingTeammateProps {
  bot: MissingBot;
  choice: Choice | undefined;
  onChoose: (choice: Choice) => void;
}

export function MissingTeammate({ bot, choice, onChoose }: MissingTeammateProps) {
  const { t } = useI18n();
  // With five places, the first three are named. With none, the text is empty and the line is left
  // out.
  const places = bot.places.slice(0, MAX_PLACES).join(', ');
  // Undefined before the user chooses, so no confirmation appears.
  const chosen = choices.find(({ id }) => id === choice);
  return (
    <div className="seq83-missing" data-seq83-missing={bot.id}>
      <p>{t('mig.w2_missing_bot', { value0: bot.name })}</p>
      {places && <small>{t('mig.w2_missing_where', { value0: places })}</small>}
      {chosen && <small role="status">{t(chosen.chosen)}</small>}
      <div>
        {choices.map(({ id, text }) => (
          <Button key={id} size="sm" aria-pressed={id === choice} onClick={() => onChoose(id)}>
            {t(text)}
          </Button>
        ))}
      </div>
    </div>
  );
}
