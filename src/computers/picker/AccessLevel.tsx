import { useId } from 'react';
import { approvalChangeRefusal, effectiveApprovalMode } from '../../engine/computerGuards';
import { useI18n } from '../../i18n/I18nProvider';
import {
  approvalGrantApplies,
  approvalModeLabel,
} from '../../shell/engineState/session/approvalRules';
import type { SettingScope } from '../../shell/engineState/types';
import { ChosenMark } from '../../shell/kit/ChosenMark';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { Spinner } from '../../shell/kit/Spinner';
import { useSteadyFocus } from '../../shell/kit/useSteadyFocus';
import type { Places } from './findPlaces';
import type { SurfaceChoice } from './useSurfaceChoice';

/** These accept the edits of files by themselves. */
const agentDrivers = [
  'claudeAgent',
  'grokAgent',
  'antigravityAgent',
  'qwenAgent',
  'geminiAgent',
  'hermesAgent',
];

const choices = ['ask', 'full'] as const;

const levelNotes: Record<(typeof choices)[number], string[]> = {
  ask: [
    'Чтение и файлы рабочего пространства доступны сразу; нажатия на экране и внешние действия требуют разрешения.',
    'Если у бота есть браузер, страницы он открывает и читает без вопроса. Он спросит, прежде чем что-то там отправить, заказать или загрузить.',
  ],
  full: ['Браузер, файлы и экран работают самостоятельно, без карточек с вопросами.'],
};

/** What there is to know of a bot, or of a thread of it, before its level can be chosen. */
export type Rights = Pick<Places, 'bot' | 'thread' | 'instance' | 'mode' | 'ownMode'>;

interface AccessLevelProps {
  places: Rights;
  threadId: string;
  scope: SettingScope;
  choice: SurfaceChoice;
}

export function AccessLevel({ places, threadId, scope, choice }: AccessLevelProps) {
  const { t } = useI18n();
  const { bot, thread, instance, mode, ownMode } = places;
  const isForBot = scope === 'bot';
  const group = useSteadyFocus<HTMLDivElement>(choice.running !== null, '[role="radio"]');
  const head = (
    <h3>
      {t('Уровень доступа')}
      <small>{isForBot ? t('все диалоги') : t('только этот диалог')}</small>
    </h3>
  );
  if (ownMode === 'custom') {
    return (
      <section className="surface-group">
        {head}
        <Pill>{t('Особые права')}</Pill>
        <p>{t('Этот уровень настраивается только в приложении для компьютера.')}</p>
      </section>
    );
  }
  const isAgent = agentDrivers.includes(instance?.driverKind ?? '');
  const levels = isForBot ? choices : [null, ...choices];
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
        {levels.map((level) => (
          <LevelOption
            key={level}
            isChosen={level === ownMode}
            isSaving={choice.running === `approval:${level ?? 'inherit'}`}
            isBusy={choice.running !== null}
            label={level ? approvalModeLabel(level) : t('Как у бота')}
            note={
              level
                ? levelNotes[level].map((note) => t(note)).join(' ')
                : t('Сейчас: {value0}', { value0: approvalModeLabel(effectiveApprovalMode(bot)) })
            }
            refusal={level && approvalChangeRefusal(bot, thread, level, instance, scope)}
            onChoose={() => choice.chooseMode(level)}
          />
        ))}
      </div>
      {(mode === 'auto' || mode === 'edits') && (
        <div className="surface-notice">
          <Pill>
            {t('Сейчас:')} {approvalModeLabel(mode)}
          </Pill>
          <p>
            {mode === 'auto'
              ? t('Встроенная проверка одобряет обычные действия и спрашивает о рискованных.')
              : t('Правки файлов рабочего пространства принимаются автоматически.')}
          </p>
          <p>
            {mode === 'auto'
              ? t('Сохранённый режим автоматического одобрения остаётся без изменений.')
              : isAgent
                ? t('Сохранённый режим авто-правок поддерживается текущим драйвером.')
                : t(
                    'Сохранённый режим авто-правок не сбрасывается, хотя текущий драйвер его не поддерживает.',
                  )}{' '}
            {t('Чтобы сменить его, явно выберите «Спрашивать» или «Полный доступ».')}
          </p>
        </div>
      )}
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

interface LevelOptionProps {
  isChosen: boolean;
  isSaving: boolean;
  isBusy: boolean;
  label: string;
  note: string;
  refusal: string | null;
  onChoose: () => void;
}

/** A level with what it means, so that it can be compared before it is chosen. */
function LevelOption({
  isChosen,
  isSaving,
  isBusy,
  label,
  note,
  refusal,
  onChoose,
}: LevelOptionProps) {
  const noteId = useId();
  return (
    <Row
      className="surface-option surface-option--level"
      isLong
      isSelected={isChosen}
      press={{
        role: 'radio',
        'aria-checked': isChosen,
        'aria-current': undefined,
        'aria-label': label,
        'aria-describedby': noteId,
        disabled: isBusy || isChosen || refusal !== null,
        onClick: onChoose,
      }}
      title={<strong>{label}</strong>}
      note={<span id={noteId}>{note}</span>}
      facts={!isChosen && refusal && <span className="surface-warning">{refusal}</span>}
      end={isSaving ? <Spinner /> : <ChosenMark isOn={isChosen} />}
    />
  );
}
