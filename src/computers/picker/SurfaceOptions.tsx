import {
  Cloud,
  Globe,
  Laptop,
  type LucideIcon,
  MessageSquare,
  Server,
  Sparkles,
} from 'lucide-react';
import { browserLabelForHost } from '../../engine/computersOverview';
import { useI18n } from '../../i18n/I18nProvider';
import { useDeviceProfile } from '../../shell/device/useDeviceProfile';
import { surfaceLabel } from '../../shell/engineState/screen/surfaceRules';
import type { SettingScope } from '../../shell/engineState/types';
import { Button } from '../../shell/kit/Button';
import { ChosenMark } from '../../shell/kit/ChosenMark';
import { Row } from '../../shell/kit/Row';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { Spinner } from '../../shell/kit/Spinner';
import { useSteadyFocus } from '../../shell/kit/useSteadyFocus';
import type { BestComputers } from '../../shell/screens/neighbours';
import { PinnedPlaceNote } from '../core/PinnedPlaceNote';
import { MacSurfaceRow } from '../macs/MacSurfaceRow';
import type { PlaceId, Places } from './findPlaces';
import { ServerOption } from './ServerOption';
import { SetupPanel, type SetupWays } from './SetupPanel';
import type { SurfaceChoice } from './useSurfaceChoice';

const options: Record<PlaceId, { icon: LucideIcon; about: string }> = {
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

const ownServer = { icon: Server, about: 'Файлы и команды на вашем сервере, по SSH' };

interface SurfaceOptionsProps {
  places: Places;
  scope: SettingScope;
  choice: SurfaceChoice;
  computers: BestComputers;
  setup: SetupWays;
  expanded: PlaceId | null;
  setExpanded: (id: PlaceId | null) => void;
}

export function SurfaceOptions(props: SurfaceOptionsProps) {
  const { t } = useI18n();
  const { places, scope, choice } = props;
  const servers = props.computers.servers ?? [];
  const isBusy = choice.running !== null;
  const group = useSteadyFocus<HTMLDivElement>(isBusy, '[role="radio"]');
  const { bot, botSurface, current } = places;
  const isForBot = scope === 'bot';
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
        {places.listed.flatMap((id) =>
          id === 'cloud' && servers.length > 0
            ? servers.map((server) => (
                <ServerOption key={server.id} server={server} places={places} choice={choice} />
              ))
            : [<SurfaceOption key={id} id={id} {...props} />],
        )}
      </div>
      {isForBot && botSurface === 'local' && bot.browser === false && (
        <p>
          {t(
            'Браузер сейчас выключен. Нажмите «Этот компьютер» ещё раз, чтобы включить оба окружения вместе.',
          )}
        </p>
      )}
      {isForBot && (botSurface === 'vm' || botSurface === 'cloud') && (
        <p>
          {t('Сейчас выбран:')} {surfaceLabel(botSurface, places.row)}
          {t('. Он не будет заменён, пока вы явно не выберете другой режим.')}
        </p>
      )}
      {isForBot && places.isPinned && (
        <PinnedPlaceNote surface={places.thread?.surface ?? 'auto'} />
      )}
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
}: SurfaceOptionsProps & { id: PlaceId }) {
  const { t } = useI18n();
  const { capabilities } = useDeviceProfile();
  const { bot, current, readiness, refusals, notice } = places;
  const isForBot = scope === 'bot';
  const isCurrent = id === current;
  const isExpanded = id === expanded;
  const { available, label } = readiness[id];
  const needsSetup = !available;
  const isServer = id === 'cloud' && places.hasOnlyServers;
  const { icon: Icon, about } = isServer ? ownServer : options[id];
  const isAsBot = id === 'auto' && !isForBot;
  const ownTitle = isServer ? t('SSH-сервер') : surfaceLabel(id);
  const title = isAsBot ? t('Как у бота') : ownTitle;

  const describe = () => {
    if (isAsBot) return t('Убрать выбор диалога и работать там же, где бот');
    const text = id === 'browser' ? browserLabelForHost().description : t(about);
    // Nobody is advised to take what he does not have.
    const best = readiness.local.available ? capabilities.surfacePickerDefaultRec : 'auto';
    const isBest = isForBot && id === best;
    return isBest ? t('Рекомендуем: {value0}', { value0: text }) : text;
  };
  const computer = id === 'cloud' || id === 'local' ? computers[id] : null;
  const setupState = () => {
    if (id === 'cloud') return t('Не подключено');
    if (id === 'browser') return places.hasNoBrowser ? t('Не установлен') : label;
    return notice?.actionTitle ?? (places.needsPermissions ? t('Нужны права macOS') : label);
  };
  const readyState = () => {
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
    // These can always be chosen.
    return id === 'chat' || id === 'auto' ? null : t('Готов');
  };
  const switchesBrowserOn = isForBot && id === 'local' && bot.browser === false;
  const isSaving = choice.running === `surface:${id}`;
  const isBusy = choice.running !== null;
  return (
    <Row
      className={needsSetup ? 'surface-option needs-setup-825' : 'surface-option'}
      data-surface-option={id}
      isLong
      isSelected={isCurrent}
      press={{
        role: 'radio',
        'aria-checked': isCurrent,
        'aria-current': undefined,
        ...(needsSetup
          ? {
              disabled: isBusy,
              onClick: () => setExpanded(isExpanded ? null : id),
              ...{ 'data-surface-setup': id },
            }
          : {
              disabled: isBusy || (isCurrent && !switchesBrowserOn) || refusals[id] !== null,
              onClick: () => void choice.choosePlace(id),
            }),
      }}
      mark={<Icon aria-hidden="true" />}
      title={<strong>{title}</strong>}
      aside={!needsSetup && !refusals[id] && <small>{readyState()}</small>}
      note={describe()}
      facts={
        needsSetup ? (
          <>
            {setupState()} · {t('Нажмите, чтобы настроить')}
          </>
        ) : (
          refusals[id]
        )
      }
      end={isSaving ? <Spinner /> : <ChosenMark isOn={isCurrent} />}
    >
      {needsSetup && isExpanded && <SetupPanel id={id} places={places} setup={setup} />}
    </Row>
  );
}
