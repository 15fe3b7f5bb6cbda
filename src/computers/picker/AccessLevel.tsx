/*
 * Lets the user choose how much a bot may do without asking, for the whole bot or for one thread.
 * `ownMode` is what is set at this level and decides which row is checked; `mode` is what is in
 * effect and decides the description and notices. A choice goes out through `choice.chooseMode`,
 * and `choice.running` comes back to lock the rows and show the spinner. Levels that the guard
 * refuses stay visible but disabled, with the reasons listed below the group.
 */
import { approvalChangeRefusal } from '../../engine/computerGuards';
import type { ApprovalMode } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import {
  approvalGrantApplies,
  approvalModeLabel,
} from '../../shell/engineState/session/approvalRules';
import type { SettingScope } from '../../shell/engineState/types';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { Spinner } from '../../shell/kit/Spinner';
import { useListFocus } from '../../shell/kit/useListFocus';
import type { SurfaceChoice } from './useSurfaceChoice';
import type { WorkPlaces } from './workPlaces';

/** The types of AI providers that support the mode in which a bot edits files without asking. */
const autoEditDrivers = [
  'claudeAgent',
  'grokAgent',
  'antigravityAgent',
  'qwenAgent',
  'geminiAgent',
  'hermesAgent',
];

/**
 * The levels that can be picked here. A bot or thread may also hold "auto" or "edits"; then no row
 * is checked, and the notice further down explains how to leave that mode.
 */
const accessLevels = ['ask', 'full'] as const;

/**
 * Partial because not every mode has a description; for one without, the component shows "Сейчас:"
 * with the mode's label. The texts are keys that still have to pass through `t`.
 */
const levelDescriptions: Partial<Record<ApprovalMode, string>> = {
  ask: 'Чтение и файлы рабочего пространства доступны сразу; нажатия на экране и внешние действия требуют разрешения.',
  full: 'Браузер, файлы и экран работают самостоятельно, без карточек с вопросами.',
  auto: 'Встроенная проверка одобряет обычные действия и спрашивает о рискованных.',
  edits: 'Правки файлов рабочего пространства принимаются автоматически.',
};

/** The state of a bot or thread that determines which access levels it can have. */
export type AccessContext = Pick<WorkPlaces, 'bot' | 'thread' | 'instance' | 'mode' | 'ownMode'>;

interface AccessLevelProps {
  places: AccessContext;
  threadId: string;
  scope: SettingScope;
  choice: SurfaceChoice;
}

export function AccessLevel({ places, threadId, scope, choice }: AccessLevelProps) {
  const { t } = useI18n();
  const { bot, thread, instance, mode, ownMode } = places;
  const isForBot = scope === 'bot';
  const group = useListFocus<HTMLDivElement>(choice.running !== null, '[role="radio"]');
  const head = (
    <h3>
      {t('Уровень доступа')}
      <small>{isForBot ? t('все диалоги') : t('только этот диалог')}</small>
    </h3>
  );
  // Custom rights have no row to stand for them, so the radio group is replaced by a note. This
  // return must stay below the hooks, which React needs to run in the same order on every render.
  if (ownMode === 'custom') {
    return (
      <section className="surface-group">
        {head}
        <Pill>{t('Особые права')}</Pill>
        <p>{t('Этот уровень настраивается только в приложении для компьютера.')}</p>
      </section>
    );
  }
  // Changes only the wording of the notice for "edits"; it neither blocks nor resets that mode.
  const supportsAutoEdits = autoEditDrivers.includes(instance?.driverKind ?? '');
  // In a thread, null stands for following the bot. A thread with `ownMode` null and `mode` "full"
  // has the "Как у бота" row checked, while the description below is that of full access.
  const levels = isForBot ? accessLevels : [null, ...accessLevels];
  // Following the bot is not put to the guard: null comes straight back, which the rows read as
  // "no refusal".
  const getRefusal = (level: (typeof accessLevels)[number] | null) =>
    level && approvalChangeRefusal(bot, thread, level, instance, scope);
  const note = levelDescriptions[mode];
  return (
    <section className="surface-group">
      {head}
      <div
        ref={group}
        className="surface-options"
        role="radiogroup"
        aria-label={t('Уровень доступа')}
        tabIndex={-1}
        onKeyDown={radioGroupArrowKeys}
      >
        {levels.map((level) => {
          const isChosen = level === ownMode;
          // Has to match the key under which the choice hook reports a running change; for the
          // null level that is "approval:inherit".
          const isSaving = choice.running === `approval:${level ?? 'inherit'}`;
          // While any change is running all rows are disabled, not just the one being saved, so a
          // second choice cannot overtake the first. The chosen row is disabled too, since picking
          // it again would change nothing.
          return (
            <Row
              key={level}
              className="surface-option"
              isSelected={isChosen}
              press={{
                role: 'radio',
                'aria-checked': isChosen,
                'aria-current': undefined,
                disabled: choice.running !== null || isChosen || getRefusal(level) !== null,
                onClick: () => choice.chooseMode(level),
              }}
              title={<strong>{level ? approvalModeLabel(level) : t('Как у бота')}</strong>}
              end={isSaving ? <Spinner /> : <SelectedCheck isOn={isChosen} />}
            />
          );
        })}
      </div>
      <p className="surface-level">
        {note ? t(note) : t('Сейчас: {value0}.', { value0: approvalModeLabel(mode) })}
      </p>
      {(mode === 'auto' || mode === 'edits') && (
        <div className="surface-notice">
          <Pill>
            {t('Сейчас:')} {approvalModeLabel(mode)}
          </Pill>
          <p>
            {mode === 'auto'
              ? t('Сохранённый режим автоматического одобрения остаётся без изменений.')
              : supportsAutoEdits
                ? t('Сохранённый режим авто-правок поддерживается текущим драйвером.')
                : t(
                    'Сохранённый режим авто-правок не сбрасывается, хотя текущий драйвер его не поддерживает.',
                  )}{' '}
            {t('Чтобы сменить его, явно выберите «Спрашивать» или «Полный доступ».')}
          </p>
        </div>
      )}
      {accessLevels.map((level) => {
        // The level already held gets no warning, even if the guard would refuse to set it anew.
        // The null level is not in this list, as it has no refusal.
        const refusal = level === ownMode ? null : getRefusal(level);
        return (
          refusal && (
            <p key={level} className="surface-warning">
              {refusal}
            </p>
          )
        );
      })}
      {approvalGrantApplies(bot, threadId) && (
        <p>
          {t(
            'Для этого диалога действует отдельное разрешение. Если сервер отклонит изменение, повторите после конца текущего действия.',
          )}
        </p>
      )}
    </section>
  );
}
