/*
 * Draws the field for the main model and five for the backups, but keeps no choice itself. The
 * values come from the props, and each change goes back to the parent, which must pass the new
 * values in again. A changed backup is first worked into the chain by setBackup, so the parent
 * receives the whole new chain rather than one entry.
 */
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { MAX_BACKUPS, setBackup } from './backupChain';
import { ModelSelect } from './ModelSelect';
import { listModelChoices } from './modelChoices';
import './FailoverFields.css';

/**
 * The number of fields for backup models that are always visible. More are rarely needed, so the
 * others are collapsed.
 */
const ALWAYS_SHOWN = 2;

interface FailoverFieldsProps {
  primary: ModelSelection | undefined;
  /**
   * The position in the array is the order of trying, and the chain has no gaps.
   */
  fallback: ModelSelection[];
  /**
   * Receives null when the user picks the empty option.
   */
  onPrimary: (selection: ModelSelection | null) => void;
  onFallback: (chain: ModelSelection[]) => void;
  /**
   * Starts the id of each field. The labels refer to these ids, so two sets of fields on one page
   * need different prefixes.
   */
  idPrefix?: string;
}

/** Selects the main model and the backups, which are tried in this order if it fails. */
export function FailoverFields({
  primary,
  fallback,
  onPrimary,
  onFallback,
  idPrefix = 'failover',
}: FailoverFieldsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  const none = t('mv4.none');
  // Makes a row for each possible place, including those past the end of the chain, which show the
  // empty option. A pick there moves up to the first free place: with one backup saved, a model
  // chosen in field 4 appears in field 2.
  const rows = Array.from({ length: MAX_BACKUPS }, (_, place) => {
    const number = place + 1;
    return (
      <ModelSelect
        key={number}
        id={`${idPrefix}-backup-${number}`}
        label={t('Резерв {value0}', { value0: number })}
        value={fallback[place] ?? null}
        instances={instances}
        none={none}
        isFlat
        onChange={(selection) => onFallback(setBackup(fallback, place, selection))}
      />
    );
  });
  // The section with fields 3 to 5 starts open if the chain has more than two entries, so that a
  // saved third backup is not hidden.
  return (
    <div className="failover-fields">
      <ModelSelect
        id={`${idPrefix}-primary`}
        label={t('Основная модель')}
        value={primary ?? null}
        instances={instances}
        none={none}
        isFlat
        onChange={onPrimary}
        accent
      />
      <div>
        <h3>{t('Автоматическое резервирование')}</h3>
        <p>
          {t(
            'Если подписка недоступна или исчерпала лимит, Tolva пробует резервные модели по порядку.',
          )}
        </p>
      </div>
      {rows.slice(0, ALWAYS_SHOWN)}
      <details open={fallback.length > ALWAYS_SHOWN}>
        <summary>{t('Ещё резервы (3–5)')}</summary>
        <div className="failover-fields__more">{rows.slice(ALWAYS_SHOWN)}</div>
      </details>
      {listModelChoices(instances).length === 0 && (
        <p>{t('Подключите ИИ, чтобы выбрать основную и резервные модели.')}</p>
      )}
    </div>
  );
}
