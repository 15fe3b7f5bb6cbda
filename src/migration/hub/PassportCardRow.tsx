/*
 * Shows one memory card and reports changes of its switch to the parent, which owns the on state.
 * The row itself remembers only whether the source excerpt is open. The optional parts depend on
 * the card: the body, the earlier text and the source appear only when they have something to add.
 */
import { ChevronRight } from 'lucide-react';
import { useState } from 'react';
import type { CardCategory, PassportCard } from '../../engine/migration/migrationDocument';
import { formatDateAndTime } from '../../i18n/formatTime';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill, type PillTone } from '../../shell/kit/Pill';
import { Switch } from '../../shell/kit/Switch';

/**
 * The Record type requires a label and a tone for each state, so a new state without them does not
 * compile.
 */
const stateLabels: Record<PassportCard['diff_state'], [text: string, tone: PillTone]> = {
  new: ['mig.state_new', 'success'],
  updated: ['mig.state_updated', 'warning'],
  unchanged: ['mig.state_unchanged', 'neutral'],
};

const categoryLabels: Record<CardCategory, string> = {
  fact: 'mig.cat_fact',
  decision: 'mig.cat_decision',
  project: 'mig.cat_project',
  style: 'mig.cat_style',
  handover: 'mig.cat_handover',
};

interface PassportCardRowProps {
  card: PassportCard;
  on: boolean;
  onToggle: (on: boolean) => void;
}

/** One memory of an imported agent, with a switch that decides whether it is imported. */
export function PassportCardRow({ card, on, onToggle }: PassportCardRowProps) {
  const { t } = useI18n();
  const [isOpen, setOpen] = useState(false);
  // existing_body is the earlier text. It is shown only for an updated card, and only if it is not
  // empty.
  const { id, title, body, diff_state: state, confidence, existing_body: before } = card;
  const [stateText, tone] = stateLabels[state];
  // Only the first source is shown. Without one, or without an excerpt, the button and the quote
  // are left out.
  const source = card.source_refs[0];
  // A body equal to the title is not repeated. The time is compared with undefined, so a timestamp
  // of 0 would still be shown.
  return (
    <li
      className={on ? 'seq82-memory' : 'seq82-memory is-off'}
      data-seq82-card={id}
      data-seq82-card-on={on ? '1' : '0'}
      data-seq82-card-state={state}
      data-seq82-card-conf={confidence}
    >
      <Switch checked={on} onChange={onToggle} label={t('mig.card_toggle', { value0: title })} />
      <div className="seq82-memory__words">
        <small className="seq82-memory__meta">
          <Pill tone={tone}>{t(stateText)}</Pill>
          <span>{t(categoryLabels[card.category])}</span>
          {confidence === 'extracted' && <span>{t('mig.conf_extracted')}</span>}
        </small>
        <strong>{title}</strong>
        {body && body !== title && <p>{body}</p>}
        {state === 'updated' && before && (
          <p className="seq82-memory__was">{t('mig.was', { value0: before })}</p>
        )}
        {source?.excerpt && (
          <button
            type="button"
            className="seq82-memory__source"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            <ChevronRight aria-hidden="true" />
            {t(isOpen ? 'mig.hide_source' : 'mig.show_source')}
          </button>
        )}
        {source?.excerpt && isOpen && (
          <blockquote>
            {source.excerpt}
            {source.ts !== undefined && <time>{formatDateAndTime(source.ts)}</time>}
          </blockquote>
        )}
      </div>
    </li>
  );
}
