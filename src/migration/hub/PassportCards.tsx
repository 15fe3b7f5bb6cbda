import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { ReviewAgent } from '../service/types';
import { type CardSwitches, cardsOf } from './cardSwitches';
import { PassportCardRow } from './PassportCardRow';
import './PassportCards.css';

const PASSPORT_PAGE_SIZE = 40;

interface PassportCardListProps {
  agents: ReviewAgent[];
  on: CardSwitches;
  setOn: (on: CardSwitches) => void;
}

/** The memory with which the new agents begin, card by card. */
export function PassportCardList({ agents, on, setOn }: PassportCardListProps) {
  const { t } = useI18n();
  const [shown, setShown] = useState<Record<string, number>>({});
  const cards = cardsOf(agents);
  const count = cards.filter(({ id }) => on[id]).length;
  const setAll = (isOn: (card: (typeof cards)[number]) => boolean) =>
    setOn(Object.fromEntries(cards.map((card) => [card.id, isOn(card)])));

  return (
    <section className="seq82-passport" data-seq82-passport={cards.length}>
      <header>
        <h3>{t('mig.passport_title')}</h3>
        <p>{t('mig.passport_hint')}</p>
      </header>
      {cards.length === 0 ? (
        <p>{t('mig.no_cards')}</p>
      ) : (
        <div className="seq82-passport__tools">
          <span role="status">
            {t('mig.passport_count', { value0: count, value1: cards.length })}
          </span>
          <Button size="sm" onClick={() => setAll(() => true)}>
            {t('mig.select_all')}
          </Button>
          <Button size="sm" onClick={() => setAll(({ confidence }) => confidence === 'explicit')}>
            {t('mig.only_explicit')}
          </Button>
        </div>
      )}
      {agents.map(({ source_agent_id: agentId, name, passport: { cards: own } }) => {
        if (own.length === 0) return null;
        const most = shown[agentId] ?? PASSPORT_PAGE_SIZE;
        return (
          <div key={agentId} className="seq82-passport__group">
            {agents.length > 1 && (
              <h4>{t('mig.agent_cards', { value0: name, value1: own.length })}</h4>
            )}
            <ul className="rows">
              {own.slice(0, most).map((card) => (
                <PassportCardRow
                  key={card.id}
                  card={card}
                  on={on[card.id] === true}
                  onToggle={(isOn) => setOn({ ...on, [card.id]: isOn })}
                />
              ))}
            </ul>
            {own.length > most && (
              <Button
                variant="ghost"
                size="sm"
                onClick={() => setShown({ ...shown, [agentId]: most + PASSPORT_PAGE_SIZE })}
              >
                {t('mig.more_cards', { value0: own.length - most })}
              </Button>
            )}
          </div>
        );
      })}
    </section>
  );
}
