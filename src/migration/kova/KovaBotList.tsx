/*
 * Shows one row per Kova bot, with a text search and a department filter above the rows. The
 * parent owns the selection and passes it in as `choice` and `chosenIds`; each change goes back
 * through `onChange` as a partial update that the parent has to merge. The search text alone is
 * local state, so it is lost when the list unmounts, while the chosen department survives in the
 * parent.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Pill } from '../../shell/kit/Pill';
import { SearchField } from '../../shell/kit/SearchField';
import { SelectField } from '../../shell/kit/SelectField';
import type { KovaBot, KovaDiscovery } from './kovaRecords';
import { filterKovaBots, type KovaSelectionMode } from './kovaSelection';

interface Choice {
  mode: KovaSelectionMode;
  single: string;
  picked: string[];
  section: string;
}

interface KovaBotListProps {
  found: KovaDiscovery;
  choice: Choice;
  /**
   * The ids that the current mode selects. The check marks follow this list and not `picked`, so
   * rows can be checked in modes where the user cannot click them.
   */
  chosenIds: readonly string[];
  onChange: (part: Partial<Choice>) => void;
}

/**
 * Lists the bots that were found in Kova. Selected bots stay selected when the search hides them.
 */
export function KovaBotList({ found, choice, chosenIds, onChange }: KovaBotListProps) {
  const { t } = useI18n();
  const [query, setQuery] = useState('');
  const { mode, picked, section } = choice;
  // Narrows only what is drawn. `pick` works on the full `picked` list, so hidden bots are not
  // dropped.
  const visibleBots = filterKovaBots(found.bots, query, section);
  const isSingle = mode === 'single_bot';
  const pick = ({ id }: KovaBot) => {
    // Leaves `picked` untouched, so the check marks of the multiple choice are still there after a
    // change of mode.
    if (isSingle) return onChange({ single: id });
    // Toggles one id in a new array. With `picked` as ada and ben, a click on ada gives ben alone,
    // and a click on cleo gives ada, ben, cleo.
    const others = picked.filter((one) => one !== id);
    onChange({ picked: picked.includes(id) ? others : [...others, id] });
  };

  return (
    <>
      <div className="seq84-kv__filters">
        <SearchField label={t('mig.kv_search_ph')} value={query} onChange={setQuery} />
        <SelectField
          label={t('mig.kv_dept_label')}
          value={section}
          options={[
            ['', t('mig.kv_dept_all')],
            ...found.departments.map(
              ({ name, bot_count }) => [name, `${name} · ${bot_count}`] as const,
            ),
          ]}
          onChange={(name) => onChange({ section: name })}
        />
      </div>
      {visibleBots.length === 0 && <p>{t('mig.kv_none_found')}</p>}
      <ul className="rows seq84-kv__bots">
        {visibleBots.map((bot) => (
          <li key={bot.id}>
            <label data-seq84-bot={bot.id}>
              <input
                type={isSingle ? 'radio' : 'checkbox'}
                name="seq84-bot"
                checked={chosenIds.includes(bot.id)}
                disabled={mode === 'department' || mode === 'all'}
                onChange={() => pick(bot)}
              />
              <span>
                <strong>{bot.name}</strong>
                {bot.title && ` · ${bot.title}`}
                <small>
                  {bot.section && `${bot.section} · `}
                  {t('mig.kv_bot_meta', {
                    value0: bot.threads_count,
                    value1: bot.routines_count,
                    value2: bot.skills_count,
                  })}
                </small>
                {bot.soul_drift && (
                  <small>
                    {t('mig.kv_drift')} — {t('mig.kv_drift_hint')}
                  </small>
                )}
              </span>
              {bot.already_imported_bot_id && <Pill>{t('mig.kv_already')}</Pill>}
            </label>
          </li>
        ))}
      </ul>
    </>
  );
}
