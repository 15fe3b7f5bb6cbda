/*
 * Searches for Kova bots and collects the choices that a preview needs. `find` fills `found` and
 * then adjusts `choice` to it; from both, each render derives `chosen`, the effective selection,
 * which is empty-handed as long as the choice is incomplete. `next` joins these parts into one
 * snapshot for the parent. When the parent passes that snapshot back as `initial`, the step
 * reopens as it was and does not search again.
 */
import { Search } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { autofillOffField } from '../../content/forms/autofillFields';
import { useI18n } from '../../i18n/I18nProvider';
import { uiLocale } from '../../i18n/translate';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { isComposingKey } from '../../shell/kit/isComposingKey';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { Spinner } from '../../shell/kit/Spinner';
import { TextField } from '../../shell/kit/TextField';
import { useAction } from '../../shell/kit/useAction';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { KovaBotList } from './KovaBotList';
import { discoverKovaBots } from './kovaClient';
import { cleanSourceDir, kovaFailureText } from './kovaFetch';
import type { KovaDiscovery } from './kovaRecords';
import {
  countKovaSelection,
  KOVA_SELECTION_MODES,
  type KovaSelection,
  type KovaSelectionMode,
  kovaSelection,
} from './kovaSelection';
import { SwitchRow } from './SwitchRow';
import './KovaLocalSelector.css';

/**
 * The user's selection of bots, with everything that is needed to show it again after a later
 * step.
 */
export interface KovaSelectionSnapshot {
  found: KovaDiscovery;
  /**
   * Cleaned by `cleanSourceDir` when the snapshot is made; while the user types, the choice holds
   * the raw text.
   */
  sourceDir: string;
  mode: KovaSelectionMode;
  /**
   * Kept apart from `picked` so that each mode remembers its own choice when the user switches
   * between them.
   */
  single: string;
  picked: string[];
  section: string;
  includeTeamMemory: boolean;
  includeDailyLogs: boolean;
  selection: KovaSelection;
  /**
   * The ids of the selected bots, derived together with `selection` from the mode and the choices
   * above.
   */
  ids: string[];
}

/**
 * The part that the user edits. The omitted fields are derived or come from the search.
 */
type Choice = Omit<KovaSelectionSnapshot, 'found' | 'selection' | 'ids'>;

/**
 * The empty `single` is only a placeholder: the first successful search replaces it with the first
 * bot found.
 */
const defaultChoice: Choice = {
  sourceDir: '',
  mode: 'single_bot',
  single: '',
  picked: [],
  section: '',
  includeTeamMemory: true,
  includeDailyLogs: true,
};

/** Removes bots and departments from the selection if a new search no longer finds them. */
const removeMissingBots = (choice: Choice, { bots, departments }: KovaDiscovery): Choice => {
  const has = (id: string) => bots.some((bot) => bot.id === id);
  // A single choice that has vanished moves to the first bot, or to an empty id if there are no
  // bots. Other choices are only reduced: with ada and ben picked and ben gone, ada stays. A
  // missing department resets the filter to all departments.
  return {
    ...choice,
    single: has(choice.single) ? choice.single : (bots[0]?.id ?? ''),
    picked: choice.picked.filter(has),
    section: departments.some(({ name }) => name === choice.section) ? choice.section : '',
  };
};

interface KovaLocalSelectorProps {
  /** The previous selection. */
  initial: KovaSelectionSnapshot | null;
  busy: boolean;
  onNext: (chosen: KovaSelectionSnapshot) => void;
}

/** Finds the Kova bots on this computer and lets the user select some of them. */
export function KovaLocalSelector({ initial, busy, onNext }: KovaLocalSelectorProps) {
  const { t } = useI18n();
  const modes = useId();
  const [found, setFound] = useState<KovaDiscovery | null>(initial?.found ?? null);
  // A restored snapshot also carries its old `found`, `selection` and `ids` at run time, although
  // the type hides them. `next` has to overwrite these.
  const [choice, setChoice] = useState<Choice>(initial ?? defaultChoice);
  const { running, run, error, setError } = useAction(kovaFailureText);
  const isFinding = running !== null;
  // The section has a negative `tabIndex` so that code can focus it although it is not a tab stop.
  const part = useFocusAfterBusy<HTMLElement>(isFinding);
  // Merges into the latest state, so two changes in quick succession do not undo each other.
  const change = (part: Partial<Choice>) => setChoice((before) => ({ ...before, ...part }));

  const find = () =>
    run('find', async () => {
      const discovery = await discoverKovaBots(choice.sourceDir).catch((error) => {
        // A failed search hides the list, so bots from a previous folder cannot be taken for the
        // result of the new one. The error is thrown again so that `useAction` can turn it into
        // the message.
        setFound(null);
        throw error;
      });
      setFound(discovery);
      // Works on the latest choice and not on the one from the start of the search, so edits made
      // meanwhile are kept.
      setChoice((before) => removeMissingBots(before, discovery));
    });
  // biome-ignore lint/correctness/useExhaustiveDependencies: searches automatically only once
  useEffect(() => {
    // Runs on mount only. With a restored selection `found` is already set and the search is
    // skipped.
    if (!found) void find();
  }, []);

  const isDemo = found?.via === 'demo';
  // Falsy before a search and while the mode lacks a valid choice; this locks the next button and
  // shows the hint to pick a bot.
  const chosen = found && kovaSelection(choice.mode, found.bots, choice);
  const counts = countKovaSelection(found?.bots ?? [], chosen?.ids ?? []);
  const next = () => {
    if (!found || !chosen) return;
    // The order matters: `chosen` and `found` come after `choice` so that they replace outdated
    // values from a restored snapshot, and the cleaned folder replaces the typed one.
    onNext({ ...choice, ...chosen, found, sourceDir: cleanSourceDir(choice.sourceDir) });
  };

  // Example bots can be browsed, but `isDemo` keeps the next button locked. The results stay
  // visible during a repeated search, with that button locked too.
  return (
    <section ref={part} className="seq84-kv" tabIndex={-1}>
      <div className="seq84-kv__find">
        <Button
          data-r20a-autofocus=""
          data-seq84-find=""
          disabled={isFinding || busy}
          onClick={find}
        >
          {isFinding ? <Spinner /> : <Search aria-hidden="true" />}
          {t(isFinding ? 'mig.kv_finding' : found ? 'mig.kv_refind' : 'mig.kv_find')}
        </Button>
        {found && !isDemo && (
          <span role="status">
            {t('mig.kv_found', { value0: found.bots.length, value1: found.departments.length })}
          </span>
        )}
      </div>
      <small>{t('mig.kv_find_hint')}</small>
      <TextField
        {...autofillOffField('kova-folder')}
        label={t('mig.kv_dir_label')}
        placeholder={t('mig.kv_dir_ph')}
        value={choice.sourceDir}
        onChange={({ target }) => {
          change({ sourceDir: target.value });
          // The message belongs to the folder that was searched, so it goes away as soon as the
          // text changes.
          setError(null);
        }}
        onKeyDown={({ key, nativeEvent }) => {
          // An Enter that only confirms text in an input method must not start a search with a
          // half-written path.
          if (key === 'Enter' && !isComposingKey(nativeEvent) && !busy) void find();
        }}
      />
      {error && <FormError key={error}>{error}</FormError>}
      {isDemo && <p className="seq82-note">{t('mig.kv_demo_note')}</p>}
      {found && (
        <>
          <h3 id={modes}>{t('mig.kv_modes')}</h3>
          <RadioGroup
            name="seq84-mode"
            labelledBy={modes}
            options={KOVA_SELECTION_MODES.map((id) => ({ id, label: t(`mig.kv_mode_${id}`) }))}
            value={choice.mode}
            onChoose={(mode) => change({ mode: mode as KovaSelectionMode })}
          />
          <KovaBotList
            found={found}
            choice={choice}
            chosenIds={chosen?.ids ?? []}
            onChange={change}
          />
          <p role="status" className="seq84-kv__count">
            {t('mig.kv_counter', {
              value0: counts.bots,
              value1: counts.dialogs.toLocaleString(uiLocale()),
            })}
          </p>
          <div className="rows">
            <SwitchRow
              label={t('mig.kv_team_memory')}
              note={t('mig.kv_team_memory_sub')}
              isOn={choice.includeTeamMemory}
              onChange={(includeTeamMemory) => change({ includeTeamMemory })}
            />
            <SwitchRow
              label={t('mig.kv_daily')}
              note={t('mig.kv_daily_sub')}
              isOn={choice.includeDailyLogs}
              onChange={(includeDailyLogs) => change({ includeDailyLogs })}
            />
          </div>
        </>
      )}
      <small>{t('mig.kv_safe')}</small>
      {found && (
        <div className="seq84-kv__next">
          <Button
            variant="primary"
            disabled={!chosen || isDemo || busy || isFinding}
            onClick={next}
          >
            {busy && <Spinner />}
            {t(busy ? 'mig.reading' : 'mig.kv_next')}
          </Button>
          {!chosen && <small>{t('mig.kv_pick_one')}</small>}
          {isDemo && <small>{t('mig.kv_demo_locked')}</small>}
        </div>
      )}
    </section>
  );
}
