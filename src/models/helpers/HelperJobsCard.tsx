/*
 * Shows the switches and time limits of the two helper jobs and saves them as one configuration
 * patch. The configuration comes from the settings store and is turned into form values, in which
 * the timeouts are plain text. Edits change only the form, and on submit the form values are
 * converted back into a nested patch with numbers or null. Above the form, a line names the
 * service that does the work and where its key comes from.
 */
import type { EngineConfig } from '../../engine/records/providerTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AdvancedCard } from '../AdvancedCard';
import { CheckField, NumberField } from '../formFields';
import { SaveButtonRow } from '../SaveButtonRow';
import { useConfigForm } from '../useConfigForm';
import { helperKeySourceText, helperTimeoutMs } from './helperModes';

/**
 * These are the same bounds that helperTimeoutMs applies, so change both together. The form is
 * noValidate, so the browser does not stop a value outside them; the clamp on saving does. The
 * step is not enforced either: 120 is saved as 120.
 */
const timeoutRange = { min: 50, max: 30_000, step: 50 };

/**
 * Also accepts null, for the time before the configuration has loaded: room routing is then on,
 * effort picking is off and both timeouts are empty. A missing timeout becomes empty text, which
 * buildJobsPatch turns back into null, so an untouched field does not gain a number.
 */
function toJobsForm(config: EngineConfig | null) {
  const { jobs, timeouts } = config?.parity656.decider ?? {};
  return {
    roomRouting: jobs?.roomRouting ?? true,
    turnEffort: jobs?.turnEffort ?? false,
    roomRoutingMs: String(timeouts?.roomRoutingMs ?? ''),
    turnEffortMs: String(timeouts?.turnEffortMs ?? ''),
  };
}

/**
 * Sends both switches and both timeouts, even if just one of them was edited.
 */
const buildJobsPatch = (form: ReturnType<typeof toJobsForm>) => ({
  decider: {
    jobs: { roomRouting: form.roomRouting, turnEffort: form.turnEffort },
    timeouts: {
      roomRoutingMs: helperTimeoutMs(form.roomRoutingMs),
      turnEffortMs: helperTimeoutMs(form.turnEffortMs),
    },
  },
});

/**
 * Selects which small decisions the helper model makes for the bots, and how long each may take.
 */
export function HelperJobsCard() {
  const { t } = useI18n();
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const decider = config?.parity656.decider;
  // What remains in saving goes straight to the save button row, where disabled comes after the
  // spread and therefore wins.
  const { form, change, save, ...saving } = useConfigForm(config, toJobsForm, buildJobsPatch);

  return (
    <AdvancedCard
      data-r19j-helper-jobs=""
      eyebrow={t('Помощники')}
      heading={t('Что делают помощники')}
    >
      {decider && (
        <p data-r19j-helper-source="">
          {`${t('Исполнитель: {value0}', {
            value0: decider.api || config.decider.provider || t('не выбран'),
          })} · ${helperKeySourceText(decider, t)}`}
        </p>
      )}
      <form noValidate onSubmit={save}>
        <CheckField
          label={t('Выбирать, кто отвечает в комнате')}
          note={t('Помощник решает, какой бот ответит на сообщение.')}
          data-r19j-room-routing=""
          checked={form.roomRouting}
          onChange={(roomRouting) => change({ roomRouting })}
        />
        <CheckField
          label={t('Подбирать усилие для ответа')}
          note={t('Простые вопросы идут быстрее, сложные — глубже.')}
          data-r19j-turn-effort=""
          checked={form.turnEffort}
          onChange={(turnEffort) => change({ turnEffort })}
        />
        <NumberField
          {...timeoutRange}
          label={t('Таймаут выбора в комнате, мс (50–30000)')}
          hint={t('Пусто — значение по умолчанию.')}
          dataAttribute="data-r19j-room-ms"
          value={form.roomRoutingMs}
          onChange={(roomRoutingMs) => change({ roomRoutingMs })}
        />
        <NumberField
          {...timeoutRange}
          label={t('Таймаут подбора усилия, мс (50–30000)')}
          dataAttribute="data-r19j-effort-ms"
          value={form.turnEffortMs}
          onChange={(turnEffortMs) => change({ turnEffortMs })}
        />
        {/* Saving before the configuration has loaded would overwrite it with the defaults. */}
        <SaveButtonRow
          {...saving}
          variant="primary"
          dataAttribute="data-r19j-helper-save"
          disabled={config === null}
        />
      </form>
    </AdvancedCard>
  );
}
