import { ArrowLeft, Brain, Gauge, type LucideIcon, Plug, SquarePlus, User } from 'lucide-react';
import { useEffect, useState } from 'react';
import { emitPageEvent } from '../../engine/pageEvents';
import type { TmaBridge } from '../TmaBridge';
import { useTmaText } from '../useTmaText';
import { Row, Section } from './Row';

interface MenuItem {
  id: string;
  icon: LucideIcon;
  title: string;
  hint?: string;
  open: () => void;
}

const menuItems: MenuItem[] = [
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
    // Opens the settings page "usage". The page "limits" is about the server, and too wide for
    // phones.
    open: () => emitPageEvent('tolva:open-settings', { tab: 'usage' }),
  },
];

const homeScreenHints = {
  unknown: 'Иконка Tolva рядом с приложениями',
  added: 'Уже на экране телефона',
  unsupported: 'Эта версия Telegram не умеет добавлять иконку',
};

interface MoreTabProps {
  bridge: TmaBridge;
  openInApp: (action: () => void) => void;
}

export function MoreTab({ bridge, openInApp }: MoreTabProps) {
  const getText = useTmaText();
  return (
    <>
      <Section>
        <div className="tma73-list">
          {menuItems.map(({ id, icon, title, hint, open }) => (
            <Row
              key={id}
              icon={icon}
              title={getText(title)}
              small={hint && getText(hint)}
              hasChevron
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
            title={getText('В чат Telegram')}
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

/** Adds the icon to the phone's home screen. Only Telegram knows whether it is already there. */
function HomeScreenRow({ bridge }: { bridge: TmaBridge }) {
  const getText = useTmaText();
  const [state, setState] = useState<keyof typeof homeScreenHints>(
    bridge.supports('8.0') ? 'unknown' : 'unsupported',
  );
  useEffect(() => {
    const unsubscribers = [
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
      for (const stop of unsubscribers) stop();
    };
  }, [bridge]);
  return (
    <Row
      icon={SquarePlus}
      title={getText('Добавить на экран телефона')}
      small={getText(homeScreenHints[state])}
      disabled={state !== 'unknown'}
      data-tma73-more="home-screen"
      onClick={() => {
        bridge.haptic('light');
        if (!bridge.addToHomeScreen()) setState('unsupported');
      }}
    />
  );
}
