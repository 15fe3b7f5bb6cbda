import { ArrowLeft, Brain, Gauge, type LucideIcon, Plug, SquarePlus, User } from 'lucide-react';
import { useEffect, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import type { TmaBridge } from '../bridge';
import { useTmaText } from '../phrases';
import { Row, Section } from './Row';

interface Way {
  id: string;
  icon: LucideIcon;
  title: string;
  hint?: string;
  open: () => void;
}

const ways: Way[] = [
  {
    id: 'connectors',
    icon: Plug,
    title: 'Коннекторы',
    hint: 'Подключить сервисы в 1 клик',
    open: () => emitPageEvent('tolva:open-apps-589'),
  },
  {
    id: 'memory',
    icon: Brain,
    title: 'Память',
    hint: 'Что бот помнит о вас',
    open: () => emitPageEvent('tolva:open-memory-590'),
  },
  {
    id: 'profile',
    icon: User,
    title: 'Профиль и аккаунт',
    open: () => emitPageEvent('tolva:open-settings', { tab: 'account' }),
  },
  {
    id: 'limits',
    icon: Gauge,
    title: 'Лимиты',
    hint: 'Расходы и ограничения',
    // The page named "limits" is about the server, and too wide for phones.
    open: () => emitPageEvent('tolva:open-settings', { tab: 'usage' }),
  },
];

const homeHints = {
  unknown: 'Иконка Tolva рядом с приложениями',
  added: 'Уже на экране телефона',
  unsupported: 'Эта версия Telegram не умеет добавлять иконку',
};

interface MoreTabProps {
  bridge: TmaBridge;
  openInApp: (action: () => void) => void;
}

export function MoreTab({ bridge, openInApp }: MoreTabProps) {
  const say = useTmaText();
  return (
    <>
      <Section>
        <div className="tma73-list">
          {ways.map(({ id, icon, title, hint, open }) => (
            <Row
              key={id}
              icon={icon}
              title={say(title)}
              small={hint && say(hint)}
              isWay
              data-tma73-more={id}
              onClick={() => openInApp(open)}
            />
          ))}
        </div>
      </Section>
      <Section>
        <div className="tma73-list">
          <HomeScreenRow bridge={bridge} />
          <Row
            icon={ArrowLeft}
            title={say('В чат Telegram')}
            className="tma73-row--tg"
            data-tma73-more="back-telegram"
            onClick={() => {
              bridge.haptic('light');
              bridge.closeToChat();
            }}
          />
        </div>
      </Section>
    </>
  );
}

/** Telegram alone knows whether the icon is there, and puts it there. */
function HomeScreenRow({ bridge }: { bridge: TmaBridge }) {
  const say = useTmaText();
  const [state, setState] = useState<keyof typeof homeHints>(
    bridge.supports('8.0') ? 'unknown' : 'unsupported',
  );
  useEffect(() => {
    const stops = [
      bridge.on('home_screen_checked', ({ status }) => {
        if (status === 'added' || status === 'unsupported') setState(status);
      }),
      bridge.on('home_screen_added', () => {
        bridge.haptic('success');
        setState('added');
      }),
    ];
    bridge.checkHomeScreen();
    return () => {
      for (const stop of stops) stop();
    };
  }, [bridge]);
  return (
    <Row
      icon={SquarePlus}
      title={say('Добавить на экран телефона')}
      small={say(homeHints[state])}
      disabled={state !== 'unknown'}
      data-tma73-more="home-screen"
      onClick={() => {
        bridge.haptic('light');
        if (!bridge.addToHomeScreen()) setState('unsupported');
      }}
    />
  );
}
