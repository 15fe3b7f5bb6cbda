/*
 * Draws the suggestions as a listbox while the text field keeps the focus and handles the keys.
 * The parent owns the items and the active index; this component reports a click and scrolls the
 * active option into view. Options get the id `<id>-<index>`, which the text field must build in
 * the same way to refer to them.
 */
import { Fragment, useEffect } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { RoomBotFace, RoomFace } from '../RoomFace';
import type { MentionSuggestion } from './findMentions';
import './MentionList.css';

/**
 * Headings by kind of suggestion, passed through `t` when they are rendered.
 */
const groupTitles = {
  bot: 'r20a.mention_bots',
  person: 'r20a.mention_people',
  concierge: 'Vantrel',
};

interface MentionListProps {
  id: string;
  items: MentionSuggestion[];
  active: number;
  onSelect: (item: MentionSuggestion) => void;
}

/**
 * The suggestions for a mention. The focus stays in the text field, which refers to the active
 * suggestion with `aria-activedescendant`.
 */
export function MentionList({ id, items, active, onSelect }: MentionListProps) {
  const { t } = useI18n();
  useEffect(() => {
    document.getElementById(`${id}-${active}`)?.scrollIntoView({ block: 'nearest' });
  }, [id, active]);
  // A heading is drawn wherever the kind differs from the item before, so bot, bot, person gives
  // headings at indexes 0 and 2. Items of a kind must therefore be adjacent, or their heading
  // repeats. Preventing the default of mouse down keeps the focus in the text field, without which
  // the list would close before the click.
  return (
    <div id={id} className="r20a-mentions" role="listbox" aria-label={t('r20a.people_bots')}>
      {items.map((item, index) => (
        <Fragment key={item.id}>
          {item.kind !== items[index - 1]?.kind && (
            <small aria-hidden="true">{t(groupTitles[item.kind])}</small>
          )}
          <button
            type="button"
            id={`${id}-${index}`}
            role="option"
            tabIndex={-1}
            aria-selected={index === active}
            data-r20a-mention={item.word}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => onSelect(item)}
          >
            {item.kind === 'bot' ? (
              <RoomBotFace name={item.label} size={24} />
            ) : (
              <RoomFace person={{ name: item.label, role: item.kind }} size={24} />
            )}
            <span>{item.label}</span>
            <em>{item.note}</em>
          </button>
        </Fragment>
      ))}
    </div>
  );
}
