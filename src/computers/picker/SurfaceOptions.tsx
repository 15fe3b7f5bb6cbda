/*
 * Lists the places where a bot or a single dialog can work as a radio group, and adds notes on the
 * bot's own selection. Each row turns readiness, refusals and the running choice into its text and
 * its press action. A ready place is saved through the choice, while a place that is not ready
 * unfolds its setup panel instead. The parent owns the expanded id, so at most one setup panel is
 * open and other parts of the panel can open it too.
 */
import { Cloud, Globe, Laptop, type LucideIcon, MessageSquare, Sparkles } from 'lucide-react';
import { browserLabelForHost } from '../../engine/computersOverview';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { SettingScope } from '../../shell/engineState/types';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { Spinner } from '../../shell/kit/Spinner';
import { useListFocus } from '../../shell/kit/useListFocus';
import type { BestComputers } from '../../shell/screens/lazyFunctions';
import { MacSurfaceRow } from '../macs/MacSurfaceRow';
import { PinnedSurfaceNote } from '../shared/PinnedSurfaceNote';
import { type SetupActions, SetupPanel } from './SetupPanel';
import type { SurfaceChoice } from './useSurfaceChoice';
import type { WorkPlaceId, WorkPlaces } from './workPlaces';

/**
 * The texts are stored untranslated because this constant is built once, when the module loads;
 * they go through the translator while a row renders. The Record type makes the compiler demand an
 * entry for every place id.
 */
const surfaceOptions: Record<WorkPlaceId, { icon: LucideIcon; about: string }> = {
  chat: {
    icon: MessageSquare,
    about: 'Только чат и файлы рабочего пространства, без браузера и экрана',
  },
  browser: { icon: Globe, about: 'Изолированный облачный Chrome для сайтов и поиска' },
  cloud: {
    icon: Cloud,
    about: 'Изолированный облачный рабочий стол с приложениями, файлами и браузером',
  },
  local: {
    icon: Laptop,
    about: 'Весь рабочий стол, приложения и файлы этого компьютера, а также встроенный браузер',
  },
  auto: { icon: Sparkles, about: 'Tolva выбирает браузер или компьютер под задачу' },
};

interface SurfaceOptionsProps {
  places: WorkPlaces;
  /**
   * 'bot' changes the place for the bot and its dialogs, the other scope for the current dialog
   * alone.
   */
  scope: SettingScope;
  choice: SurfaceChoice;
  computers: BestComputers;
  setup: SetupActions;
  /**
   * Null means that no setup panel is unfolded.
   */
  expanded: WorkPlaceId | null;
  setExpanded: (id: WorkPlaceId | null) => void;
}

export function SurfaceOptions(props: SurfaceOptionsProps) {
  const { t } = useI18n();
  const { places, scope, choice } = props;
  // One running choice locks all the rows, so that a second change cannot start before the first
  // has finished.
  const isBusy = choice.running !== null;
  const group = useListFocus<HTMLDivElement>(isBusy, '[role="radio"]');
  const { current } = places;
  const isForBot = scope === 'bot';
  // The notice is for a selected local computer that is out of reach; its button leads straight to
  // 'auto'. The Mac row stands outside the radio group and has its own handlers for taking and
  // leaving a Mac.
  return (
    <>
      {places.isComputerHidden && current === 'local' && (
        <div className="surface-notice">
          <strong>{t('Мой компьютер недоступен')}</strong>
          <p>
            {t(
              'Компьютер не в сети — задачи с телефона не выполнятся. Переключитесь на Авто или Облако.',
            )}
          </p>
          <Button size="sm" disabled={isBusy} onClick={() => choice.choosePlace('auto')}>
            {t('Переключить на Авто / Облако')}
          </Button>
        </div>
      )}
      {choice.macs.isOnCloud && (
        <MacSurfaceRow
          list={choice.macs.list}
          busy={isBusy}
          cloudBrowserSelected={current === 'browser'}
          macSelected={choice.macs.isAtMac}
          onUseMac={choice.chooseMac}
          onFallback={choice.leaveMac}
        />
      )}
      {choice.gateNote && <p role="status">{choice.gateNote}</p>}
      <div
        ref={group}
        className="surface-options"
        role="radiogroup"
        aria-label={isForBot ? t('Где работает бот') : t('Где работает этот диалог')}
        tabIndex={-1}
        onKeyDown={radioGroupArrowKeys}
      >
        {places.listed.map((id) => (
          <SurfaceOption key={id} id={id} {...props} />
        ))}
      </div>
    </>
  );
}

/** Notes on the place that is selected for the bot. */
export function SurfaceNotes({ places }: Pick<SurfaceOptionsProps, 'places'>) {
  const { t } = useI18n();
  // Both notes read the bot's own surface, not that of the dialog. The comparison with false is
  // strict, so a bot whose browser setting is undefined does not count as switched off.
  const { bot, botSurface } = places;
  return (
    <>
      {botSurface === 'local' && bot.browser === false && (
        <p>
          {t(
            'Браузер сейчас выключен. Нажмите «Этот компьютер» ещё раз, чтобы включить оба окружения вместе.',
          )}
        </p>
      )}
      {(botSurface === 'vm' || botSurface === 'cloud') && (
        <p>
          {t('Сейчас выбран:')} {surfaceLabel(botSurface)}
          {t('. Он не будет заменён, пока вы явно не выберете другой режим.')}
        </p>
      )}
      {places.isPinned && <PinnedSurfaceNote surface={places.thread?.surface ?? 'auto'} />}
    </>
  );
}

function SurfaceOption({
  id,
  places,
  scope,
  choice,
  computers,
  setup,
  expanded,
  setExpanded,
}: SurfaceOptionsProps & { id: WorkPlaceId }) {
  const { t } = useI18n();
  // The device capabilities are needed for one thing here: which place this device recommends.
  const { capabilities } = useDeviceProfile();
  const { bot, current, readiness, refusals, notice } = places;
  const isForBot = scope === 'bot';
  const isCurrent = id === current;
  const isExpanded = id === expanded;
  const { available, label } = readiness[id];
  // Splits the row into its two modes: it decides the class, the press action, the facts and
  // whether a setup panel can appear. Once the place becomes available the panel disappears, even
  // if its id is still the expanded one.
  const needsSetup = !available;
  const { icon: Icon, about } = surfaceOptions[id];
  // For a dialog, 'auto' means having no choice of its own and following the bot, so the row gets
  // another title and description there.
  const isInherited = id === 'auto' && !isForBot;
  const title = isInherited ? t('Как у бота') : surfaceLabel(id);

  // The browser is described by the host, since it differs between a cloud host and a computer.
  // The recommendation is added only in bot scope: if the device recommends 'browser', that row
  // alone gets the prefix, and no row gets it for a dialog.
  const describe = () => {
    if (isInherited) return t('Убрать выбор диалога и работать там же, где бот');
    const text = id === 'browser' ? browserLabelForHost().description : t(about);
    const isBest = isForBot && id === capabilities.surfacePickerDefaultRec;
    return isBest ? t('Рекомендуем: {value0}', { value0: text }) : text;
  };
  // Live details exist for these two places only; null makes the ready text fall back to a plain
  // word.
  const computer = id === 'cloud' || id === 'local' ? computers[id] : null;
  // Gives the short reason why the place is not ready. For the local computer the order matters:
  // the title of a notice wins over missing permissions, and these win over the general readiness
  // label.
  const getSetupText = () => {
    if (id === 'cloud') return t('Не подключено');
    if (id === 'browser') return places.hasNoBrowser ? t('Не установлен') : label;
    return notice?.actionTitle ?? (places.needsPermissions ? t('Нужны права macOS') : label);
  };
  // A computer that was found describes itself with its tone, status and text, and adds its label
  // if it has one. Without it, 'chat' and 'auto' show their readiness label and the others a plain
  // "ready".
  const getReadyText = () => {
    if (computer) {
      return (
        <span
          className={`surface-truth-seq54 ${computer.tone}`}
          data-surface-truth-seq54={computer.status}
        >
          {computer.text}
          {computer.label && ` · ${computer.label}`}
        </span>
      );
    }
    return id === 'chat' || id === 'auto' ? label : t('Готов');
  };
  // Keeps the selected local row pressable while the bot's browser is off, because pressing it
  // again is how both are switched on. For example, with current 'local' and browser false, the
  // term (isCurrent && !enablesBrowser) is false, and the row is disabled only by a running choice
  // or a refusal.
  const enablesBrowser = isForBot && id === 'local' && bot.browser === false;
  // The key holds the place id, so the spinner shows on the row being saved and not on the others.
  const isSaving = choice.running === `surface:${id}`;
  const isBusy = choice.running !== null;
  return (
    <Row
      className={needsSetup ? 'surface-option needs-setup-825' : 'surface-option'}
      data-surface-option={id}
      isMultiline
      isSelected={isCurrent}
      press={{
        role: 'radio',
        'aria-checked': isCurrent,
        'aria-current': undefined,
        ...(needsSetup
          ? {
              disabled: isBusy,
              // A press on the open row folds it, and a press on another moves the panel: with
              // 'cloud' expanded, pressing 'cloud' gives null and pressing 'browser' gives
              // 'browser'. Refusals do not disable the row in this mode, since nothing is saved.
              onClick: () => setExpanded(isExpanded ? null : id),
              ...{ 'data-surface-setup': id },
            }
          : {
              disabled: isBusy || (isCurrent && !enablesBrowser) || refusals[id] !== null,
              // The promise is dropped on purpose with void: progress and outcome are read from
              // the choice object, not from this call.
              onClick: () => void choice.choosePlace(id),
            }),
      }}
      mark={<Icon aria-hidden="true" />}
      title={<strong>{title}</strong>}
      note={describe()}
      facts={
        needsSetup ? (
          <>
            {getSetupText()} · {t('Нажмите, чтобы настроить')}
          </>
        ) : (
          (refusals[id] ?? getReadyText())
        )
      }
      end={isSaving ? <Spinner /> : <SelectedCheck isOn={isCurrent} />}
    >
      {needsSetup && isExpanded && <SetupPanel id={id} places={places} setup={setup} />}
    </Row>
  );
}
