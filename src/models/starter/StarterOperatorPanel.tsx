/*
 * Shows the operator's models in the model chooser: one free model that can be selected, and below
 * it the announced models as plain lists. The free model is selectable only if the status is
 * available and its instance is present, ready and has a model; `useStarterModel` turns these
 * conditions into a selection or null. The rest of the panel builds on that result: the radio
 * button, its checked state and the reason shown when it cannot be used. A click passes the
 * selection and a name to `onChoose`, and the parent passes that name back as `busy` while it
 * saves.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import type { ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { Spinner } from '../../shell/kit/Spinner';
import { useListFocus } from '../../shell/kit/useListFocus';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { instanceModelOptions, isInstanceReady } from '../instances';
import type { StarterModel, StarterTier } from './catalog';
import { useStarterLimits } from './limits';
import { type StarterStatus, starterPhase } from './status';
import type { StarterAccess } from './useStarterAccess';
import './StarterOperatorPanel.css';

/**
 * The default for `onOpenLimits`, for parents that do not open the spending settings themselves.
 */
const openSpendSettings = () => emitPageEvent('tolva:open-settings', { tab: 'usage' });

/** The model that answers the free messages, or null while it is not ready. */
function useStarterModel(status: StarterStatus | null): ModelSelection | null {
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  // The status names the instance that serves the free messages, so no id is fixed here. An
  // unavailable status gives no instance and therefore no selection.
  const instance = status?.available
    ? instances.find(({ instanceId }) => instanceId === status.instanceId)
    : undefined;
  if (!instance || !isInstanceReady(instance)) return null;
  const options = instanceModelOptions(instance);
  // Prefers the instance's default model. If the default is not among the options, the first
  // option is used, and with no options the result is null.
  const model = options.find(({ id }) => id === instance.models.default) ?? options[0];
  return model ? { instanceId: instance.instanceId, model: model.id } : null;
}

function useRemainingText({ status, loading }: StarterAccess): string | null {
  const { t } = useI18n();
  const { accountLimit } = useStarterLimits();
  // Tested before the status, so that a missing status during loading reads as a check in progress
  // and not as an empty line.
  if (loading) return t('Проверяем Starter…');
  if (!status) return null;
  if (!status.available) {
    return t('Starter сейчас недоступен · ваши модели (BYO) продолжают работать');
  }
  // Shared by both tiers. An anonymous user with 20 of 20 used sees 0 of 20 and the account limit
  // as a reason to sign in; an account also sees what is left today.
  const values = { value0: status.remaining, value1: status.limit };
  switch (status.tier) {
    case 'anon':
      return t('Осталось {value0} из {value1} без ключа · войдите по почте — до {value2}', {
        ...values,
        value2: accountLimit,
      });
    case 'free_account':
      return t('Осталось {value0} из {value1} · сегодня {value2}/{value3}', {
        ...values,
        value2: status.dailyRemaining,
        value3: status.dailyLimit,
      });
    // Tiers other than the two above are not counted in free messages, so no numbers are shown.
    default:
      return t('Starter не нужен: у вас свои модели или Full Package');
  }
}

/** Why the free model cannot be selected or does not answer. */
function useUnavailableReason(status: StarterStatus | null, hasModel: boolean): string | null {
  const { t } = useI18n();
  // The line from `useRemainingText` already covers loading and an unavailable starter, so a
  // reason here would say it twice.
  if (!status?.available) return null;
  // Comes before the limit, because without a model the button is disabled whatever the count is.
  if (!hasModel) return t('Starter включится после входа в Tolva');
  // Only the daily limit ends by itself, so only this text promises new messages.
  return starterPhase(status) === 'daily_limit'
    ? t('Лимит Starter исчерпан — новые сообщения после 00:00 UTC')
    : null;
}

/**
 * The order here is the order on the page. The names are translation keys and are translated while
 * rendering. A model whose tier is not listed would not appear.
 */
const tiers: [StarterTier, string][] = [
  ['fast', 'Быстрые'],
  ['balanced', 'Сбалансированные'],
  ['frontier', 'Флагманские'],
];

/** Models that are announced but not available yet. */
function UpcomingModels({ models }: { models: StarterModel[] }) {
  const { t } = useI18n();
  return tiers.map(([tier, name]) => {
    const inTier = models.filter((model) => model.tier === tier);
    // Leaves out the heading of a tier that has no models.
    if (inTier.length === 0) return null;
    return (
      <section key={tier} className="starter-panel__tier">
        <h4>{t(name)}</h4>
        <ul>
          {inTier.map(({ id, displayName }) => (
            <li key={id} aria-disabled="true" data-tolva-model={id}>
              <span>{displayName}</span>
              <Pill tone="muted">{t('Только чат')}</Pill>
              <Pill tone="muted">{t('Скоро')}</Pill>
            </li>
          ))}
        </ul>
      </section>
    );
  });
}

interface StarterOperatorPanelProps {
  access: StarterAccess;
  current: ModelSelection | undefined;
  /** The name of the selection that is being saved. All options are disabled meanwhile. */
  busy: string | null;
  /**
   * The id of an element outside the panel that names the radio group for screen readers.
   */
  labelledBy: string;
  /**
   * `name` is the value to pass back as `busy` during the save. The spinner appears only if the
   * two strings are equal.
   */
  onChoose: (selection: ModelSelection, name: string) => unknown;
  onOpenLimits?: () => void;
}

/** Tolva's own models: the free one and the announced ones. */
export function StarterOperatorPanel({
  access,
  current,
  busy,
  labelledBy,
  onChoose,
  onOpenLimits = openSpendSettings,
}: StarterOperatorPanelProps) {
  const { t } = useI18n();
  const { catalog, status } = access;
  const group = useListFocus<HTMLDivElement>(busy !== null, 'button');
  const { anonLimit, accountLimit, dailyLimit } = useStarterLimits();
  const selection = useStarterModel(status);
  const remainingText = useRemainingText(access);
  const unavailableReason = useUnavailableReason(status, selection !== null);
  // Compares the instance and not the model. Any model of this instance counts as chosen, and a
  // click then does nothing.
  const isChosen = selection !== null && current?.instanceId === selection.instanceId;
  // For a model `free` the name is `model:free`. Without a selection the catalog's id is used, so
  // the value is defined even while the button is disabled.
  const name = `model:${selection?.model ?? catalog.starter.id}`;
  // These are the general limits and not the user's own counts, so they are shown even before a
  // status has arrived.
  const limits = { value0: anonLimit, value1: accountLimit, value2: dailyLimit };
  const limitsAttribute = `${anonLimit}/${accountLimit}/${dailyLimit}`;
  return (
    <div
      className="starter-panel"
      data-tolva-catalog={catalog.source}
      data-starter-available={status?.available === true}
    >
      <div ref={group} role="radiogroup" aria-labelledby={labelledBy} tabIndex={-1}>
        {/* biome-ignore lint/a11y/useSemanticElements: arrow keys select native radio buttons, and each selection is saved at once */}
        <button
          type="button"
          role="radio"
          className="starter-panel__model"
          aria-checked={isChosen}
          disabled={!selection || busy !== null}
          onClick={() => selection && !isChosen && onChoose(selection, name)}
          data-model={selection?.model ?? catalog.starter.id}
        >
          <span>{catalog.starter.displayName}</span>
          <span data-starter-limits={limitsAttribute}>
            <Pill tone="success">{t('Бесплатно · {value0}/{value1}/{value2}', limits)}</Pill>
          </span>
          {busy === name ? <Spinner /> : <SelectedCheck isOn={isChosen} />}
        </button>
      </div>
      {remainingText && <p role="status">{remainingText}</p>}
      {unavailableReason && <p>{unavailableReason}</p>}
      <small>
        {t('{value0} без ключа · {value1} после входа по почте · до {value2} в день · $0', limits)}
      </small>
      <Button variant="ghost" size="sm" onClick={onOpenLimits} data-open-spending-limits="">
        {t('Расходы и лимиты')}
      </Button>
      <UpcomingModels models={catalog.models} />
      <small>
        {t(
          'Модели Tolva — только для чата, без режима Coding. Сейчас ничего не списывается ($0); ваши ключи и подписки (BYO) всегда бесплатны.',
        )}
      </small>
    </div>
  );
}
