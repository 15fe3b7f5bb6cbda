/*
 * Lists the memory cards by agent and lets the user switch them one by one or all at once. The
 * switches belong to the parent, and each change hands it a new map. This component keeps only how
 * many cards of each agent are visible, so hidden cards still count and are still imported if they
 * are on.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import type { ReviewAgent } from '../service/types';
import { type CardSwitches, getCards } from './cardSwitches';
import { PassportCardRow } from './PassportCardRow';
import './PassportCards.css';

/**
 * The number of cards shown at first for each agent, and the number that each click adds.
 */
const PASSPORT_PAGE_SIZE = 40;

interface PassportCardListProps {
  agents: ReviewAgent[];
  on: CardSwitches;
  setOn: (on: CardSwitches) => void;
}

/** Lists the memories that the imported agents start with. */
export function PassportCardList({ agents, on, setOn }: PassportCardListProps) {
  const { t } = useI18n();
  // Keyed by agent id. An agent without an entry shows the first page.
  const [visibleCounts, setVisibleCounts] = useState<Record<string, number>>({});
  const cards = getCards(agents);
  const count = cards.filter(({ key }) => on[key]).length;
  // Builds the map anew from the cards of all agents, including those not shown yet. With 95 notes
  // and 40 visible, "Only clear facts" sets all 95.
  const setAll = (isOn: (card: (typeof cards)[number]) => boolean) =>
    setOn(Object.fromEntries(cards.map((card) => [card.key, isOn(card)])));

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
      {agents.map((agent) => {
        const { source_agent_id: agentId, name } = agent;
        // Uses getCards again, because the keys must match those in the shared switch map.
        const agentCards = getCards([agent]);
        if (agentCards.length === 0) return null;
        // For 95 cards the limit goes from 40 to 80 to 120, and the button offers 55 and then 15
        // more. At 120 nothing is left and the button disappears.
        const visibleCount = visibleCounts[agentId] ?? PASSPORT_PAGE_SIZE;
        return (
          <div key={agentId} className="seq82-passport__group">
            {agents.length > 1 && (
              <h4>{t('mig.agent_cards', { value0: name, value1: agentCards.length })}</h4>
            )}
            <ul className="rows">
              {agentCards.slice(0, visibleCount).map(({ key, ...card }) => (
                <PassportCardRow
                  key={key}
                  card={card}
                  on={on[key] === true}
                  onToggle={(isOn) => setOn({ ...on, [key]: isOn })}
                />
              ))}
            </ul>
            {agentCards.length > visibleCount && (
              <Button
                variant="ghost"
                size="sm"
                onClick={() =>
                  setVisibleCounts({
                    ...visibleCounts,
                    [agentId]: visibleCount + PASSPORT_PAGE_SIZE,
                  })
                }
              >
                {t('mig.more_cards', { value0: agentCards.length - visibleCount })}
              </Button>
            )}
          </div>
        );
      })}
    </section>
  );
}
