import { Inbox, Play } from 'lucide-react';
import { useRef, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { getRoutines, runRoutine } from '../../engine/endpoints/routines';
import { emitPageEvent } from '../../engine/pageEvents';
import type { AppState } from '../appState';
import type { TmaBridge } from '../TmaBridge';
import { useMainButton } from '../useMainButton';
import { useTmaText } from '../useTmaText';
import { Row, Section } from './Row';
import { useAsyncData } from './useAsyncData';

interface TasksTabProps {
  bridge: TmaBridge;
  state: AppState | null;
  picked: string | null;
  onPick: (routineId: string | null) => void;
  openInApp: (action: () => void) => void;
  openChat: (botId: string) => void;
}

const client = new EngineClient();
const loadRoutines = () => getRoutines(client);

export function TasksTab({ bridge, state, picked, onPick, openInApp, openChat }: TasksTabProps) {
  const getText = useTmaText();
  const { value, hasFailed, reload } = useAsyncData(loadRoutines);
  const [notes, setNotes] = useState<Record<string, string>>({});
  const [isRunning, setIsRunning] = useState(false);
  // Ignores a second press that comes before the button is rendered as disabled.
  const isRequestRunning = useRef(false);
  const { routines = [], runs = [] } = value ?? {};
  const routine = routines.find(({ id }) => id === picked);

  const run = async () => {
    if (!routine || isRequestRunning.current) return;
    isRequestRunning.current = true;
    setIsRunning(true);
    const setNote = (text: string) => setNotes((before) => ({ ...before, [routine.id]: text }));
    try {
      await runRoutine(client, routine.id);
      bridge.haptic('success');
      setNote('Запущено');
      reload();
    } catch {
      bridge.haptic('error');
      setNote('Не удалось');
    }
    isRequestRunning.current = false;
    setIsRunning(false);
  };
  useMainButton(bridge, routine ? getText('Запустить сейчас') : null, run, isRunning);

  const bots = state?.bots ?? [];
  const busy = bots.filter((bot) => bot.busy);
  const running = runs.filter(({ status }) => status === 'running');
  return (
    <>
      <Section title={getText('Активные процессы')} data-tma73-active="">
        {busy.length + running.length === 0 ? (
          <p className="tma73-empty">{getText('Сейчас ничего не выполняется')}</p>
        ) : (
          <div className="tma73-list">
            {busy.map(({ id, name }) => (
              <Row key={id} title={name} hasChevron onClick={() => openChat(id)} />
            ))}
            {running.map(({ id, routineName }) => (
              <Row key={id} title={routineName} disabled />
            ))}
          </div>
        )}
      </Section>
      <Section title={getText('Подтверждения')} data-tma73-approvals="">
        <div className="tma73-list">
          <Row
            icon={Inbox}
            title={getText('Открыть входящие')}
            small={getText('Запросы на подтверждение и ответы ботов — во «Входящих».')}
            hasChevron
            data-tma73-open-inbox=""
            onClick={() => openInApp(() => emitPageEvent('tolva:tma73-open-inbox'))}
          />
        </div>
      </Section>
      <Section title={getText('Рутины')} onRefresh={reload} data-tma73-routines="">
        {hasFailed && (
          <p className="tma73-empty" role="alert">
            {getText('Нет связи. Проверьте интернет и попробуйте ещё раз.')}
          </p>
        )}
        {value && !hasFailed && routines.length === 0 && (
          <p className="tma73-empty">{getText('Рутин пока нет')}</p>
        )}
        {routines.length > 0 && (
          <div className="tma73-list">
            {routines.map(({ id, name, botId, enabled }) => {
              const bot = bots.find((one) => one.id === botId)?.name ?? getText('Без бота');
              const rest = getText(enabled ? 'Включена' : 'На паузе');
              return (
                <Row
                  key={id}
                  icon={Play}
                  title={name}
                  small={`${bot} · ${notes[id] ? getText(notes[id]) : rest}`}
                  end={<em className={`tma73-pill${enabled ? ' is-on' : ''}`}>{rest}</em>}
                  isSelected={id === picked}
                  data-tma73-routine={id}
                  onClick={() => {
                    bridge.haptic('selection');
                    onPick(id === picked ? null : id);
                  }}
                />
              );
            })}
          </div>
        )}
      </Section>
    </>
  );
}
