import { Lock } from 'lucide-react';
import { useId } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../../shell/kit/Row';
import { BotInitials } from './BotInitials';
import { type CatalogBot, privateBotsNeedingCode, useBotCatalog } from './botCatalog';
import { catalogTaglineText } from './catalogTaglineText';
import './PrivateBotsGate.css';

interface PrivateBotsGateProps {
  variant: 'home' | 'sidebar' | 'explore';
  onBeforeOpen?: () => void;
}

/** Lists the private bots that need a code or a confirmation. */
export function PrivateBotsGate({ variant, onBeforeOpen }: PrivateBotsGateProps) {
  const { t } = useI18n();
  const id = useId();
  const { available, items } = useBotCatalog();
  const bots = available ? privateBotsNeedingCode(items) : [];
  if (bots.length === 0) return null;
  const open = ({ catalogBotId }: CatalogBot) => {
    onBeforeOpen?.();
    emitPageEvent('tolva:r20c', { view: 'activate', catalogBotId });
  };
  return (
    <section
      className={`r20c-gate r20c-gate--${variant}`}
      aria-labelledby={id}
      data-r20c-gate={variant}
    >
      <h3 id={id}>{t('r20c.section')}</h3>
      {bots.map((bot) => {
        const isPending = bot.status === 'pending_confirm';
        const name = { name: bot.title };
        return (
          <Row
            key={bot.catalogBotId}
            className={isPending ? 'r20c-card is-pending' : 'r20c-card'}
            data-r20c-card={bot.catalogBotId}
            data-r20c-status={bot.status}
            press={{
              onClick: () => open(bot),
              'aria-label': t(isPending ? 'r20c.pending_aria' : 'r20c.unlock_aria', name),
            }}
            mark={<BotInitials title={bot.title} />}
            title={<strong>{bot.title}</strong>}
            aside={<Lock size={13} aria-hidden="true" />}
            note={isPending ? t('r20c.pending_row') : catalogTaglineText(bot)}
            facts={isPending ? undefined : t('r20c.unlock_cta')}
          />
        );
      })}
    </section>
  );
}
