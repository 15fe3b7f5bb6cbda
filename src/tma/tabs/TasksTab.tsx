import { Inbox, Play } from 'lucide-react';
import { useRef, useState } from 'react';
import { EngineClient } from '../../engine/client/EngineClient';
import { getRoutines, runRoutine } from '../../engine/endpoints/routines';
import { emitPageEvent } from '../../engine/pageEvents';
import type { AppState } from '../appState';
import type { TmaBridge } from '../bridge';
import { useTmaText } from '../phrases';
import { useMainButton } from '../useMainButton';
import { Row, Section } from './Row';
import { useLoaded } from './useLoaded';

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
  const say = useTmaText();
  const { value, hasFailed, reload } = useLoaded(loadRoutines);
  const [notes, setNotes] = useState<Record<string, string>>({});
  const [isRunning, setIsRunning] = useState(false);
  // Two presses may come before the next drawing.
  const isAsking = useRef(false);
  const { routines = [], runs = [] } = value ?? {};
  const routine = routines.find(({ id }) => id === picked);

  const run = async () => {
    if (!routine || isAsking.current) return;
    isAsking.current = true;
    setIsRunning(true);
    const note = (text: string) => setNotes((before) => ({ ...before, [routine.id]: text }));
    try {
      await runRoutine(client, routine.id);
      bridge.haptic('success');
      note('Запущено');
      reload();
    } catch {
      bridge.haptic('error');
      note('Не удалось');
    }
    isAsking.current = false;
    setIsRunning(false);
  };
  useMainButton(bridge, routine ? say('Запустить сейчас') : null, run, isRunning);

  const bots = state?.bots ?? [];
  const busy = bots.filter((bot) => bot.busy);
  const running = runs.filter(({ status }) => status === 'running');
  return (
    <>
      <Section title={say('Активные процессы')} data-tma73-active="">
        {busy.length + running.length === 0 ? (
          <p className="tma73-empty">{say('Сейчас ничего не выполняется')}</p>
        ) : (
          <div className="tma73-list">
            {busy.map(({ id, name }) => (
              <Row key={id} title={name} isWay onClick={() => openChat(id)} />
            ))}
            {running.map(({ id, routineName }) => (
              <Row key={id} title={routineName} disabled />
            ))}
          </div>
        )}
      </Section>
      <Section title={say('Подтверждения')} data-tma73-approvals="">
        <div className="tma73-list">
          <Row
            icon={Inbox}
            title={say('Открыть входящие')}
            small={say('Запросы на подтверждение и ответы ботов — во «Входящих».')}
            isWay
            data-tma73-open-inbox=""
            onClick={() => openInApp(() => emitPageEvent('tolva:tma73-open-inbox'))}
          />
        </div>
      </Section>
      <Section title={say('Рутины')} onRefresh={reload} data-tma73-routines="">
        {hasFailed && (
          <p className="tma73-empty" role="alert">
            {say('Нет связи. Проверьте интернет и попробуйте ещё раз.')}
          </p>
        )}
        {value && !hasFailed && routines.length === 0 && (
          <p className="tma73-empty">{say('Рутин пока нет')}</p>
        )}
        {routines.length > 0 && (
          <div className="tma73-list">
            {routines.map(({ id, name, botId, enabled }) => {
              const bot = bots.find((one) => one.id === botId)?.name ?? say('Без бота');
              const rest = say(enabled ? 'Включена' : 'На паузе');
              return (
                <Row
                  key={id}
                  icon={Play}
                  title={name}
                  small={`${bot} · ${notes[id] ? say(notes[id]) : rest}`}
                  end={<em className={`tma73-pill${enabled ? ' is-on' : ''}`}>{rest}</em>}
                  isPicked={id === picked}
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
