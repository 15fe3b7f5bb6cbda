/*
 * Draws one catalogue group as a heading button with a grid of connector cards below it. The open
 * state belongs to the parent: a click only calls `onToggle`, and the result comes back as
 * `isOpen`. `matches` are the connectors to draw, while `total` is used for the number in the
 * heading.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { useId } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { ConnectorCard } from './card/ConnectorCard';
import type { Storefront } from './createStorefront';
import type { FoundGroup } from './findConnectors';

interface ConnectorGroupSectionProps extends FoundGroup {
  storefront: Storefront;
  isSearch: boolean;
  isOpen: boolean;
  onToggle: () => void;
  focusedId: string | null;
}

/** Shows the connectors of one group. A collapsed group renders no cards. */
export function ConnectorGroupSection({
  group,
  total,
  matches,
  storefront,
  isSearch,
  isOpen,
  onToggle,
  focusedId,
}: ConnectorGroupSectionProps) {
  const { language, t } = useI18n();
  // Links the button to the grid through `aria-controls`. The grid element stays in the page while
  // the group is collapsed, so the id still has a target.
  const gridId = useId();
  const [title, subtitle] =
    language === 'en' ? [group.titleEn, group.subtitleEn] : [group.title, group.subtitle];
  // With 3 matches among 12 connectors, a search shows “3 из 12” in Russian. Without a search the
  // heading shows just 12.
  const count = isSearch
    ? t('{value0} из {value1}', { value0: matches.length, value1: total })
    : total;
  return (
    <section className="wave1-group">
      <h3 className="wave1-group__title">
        <button
          type="button"
          className="wave1-group__head"
          data-group-id={group.id}
          aria-expanded={isOpen}
          aria-controls={gridId}
          onClick={onToggle}
        >
          <span>
            {title} ({count})<small className="wave1-group__about">{subtitle}</small>
          </span>
          {isOpen ? <ChevronDown aria-hidden="true" /> : <ChevronRight aria-hidden="true" />}
        </button>
      </h3>
      <div id={gridId} className="wave1-grid" hidden={!isOpen}>
        {isOpen &&
          matches.map((spec) => (
            <ConnectorCard
              key={spec.id}
              spec={spec}
              storefront={storefront}
              isFocused={spec.id === focusedId}
            />
          ))}
      </div>
    </section>
  );
}
