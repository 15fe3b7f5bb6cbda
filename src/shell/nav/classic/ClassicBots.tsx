/*
 * Draws the bot list, with tiles for the pinned bots above it while no filter is set. Stored pins
 * pass through effectivePins, which supplies the defaults and drops ids without a bot. A toggle
 * starts from that result and stores the new list, so the first toggle turns the defaults into a
 * real choice. Filtering compares simplified text in its own script and in Latin letters. When no
 * row is left, NoBots picks what to show from the state of the engine.
 */
import { Search } from 'lucide-react';
import { useCallback, useLayoutEffect, useRef } from 'react';
import { ChatMascot } from '../../../bots';
import { collect, nonEmptyText } from '../../../engine/records/coerce';
import type { Bot } from '../../../engine/records/types';
import { storedValue } from '../../../engine/storedValue';
import { useI18n } from '../../../i18n/I18nProvider';
import { toLatin } from '../../../i18n/toLatin';
import { uiLocale } from '../../../i18n/translate';
import { getMainThreadId } from '../../engineState/threads/bots';
import { EmptyState } from '../../kit/EmptyState';
import { Skeleton } from '../../kit/Skeleton';
import { useStore } from '../../kit/useStore';
import { Screen } from '../../screens/Screen';
import { useWorkspace } from '../../screens/useWorkspace';
import { togglePin } from '../pins';
import { BotTile } from '../sidebar/BotTile';
import { ClassicBotRow } from './ClassicBotRow';

/**
 * One limit for reading the stored pins, toggling, drawing the tiles and deciding whether a row
 * may still be pinned.
 */
const CLASSIC_PINS = 4;

/**
 * null and an empty array mean different things. With null the default pins apply, while [] is a
 * choice to pin nothing and has to stay empty.
 */
const classicPins = storedValue<string[] | null>({
  key: 'tolva-2a-ui-pinned-bots',
  initial: null,
  // JSON that is not an array counts as no choice. Duplicates go before the cut to four, so that a
  // repeated id does not use up a place.
  read(text) {
    const ids: unknown = JSON.parse(text);
    return Array.isArray(ids)
      ? [...new Set(collect(ids, nonEmptyText))].slice(0, CLASSIC_PINS)
      : null;
  },
  write: JSON.stringify,
});

/** The ids of the pinned bots, or null if the user has never pinned a bot. */
export const readPinnedBots = classicPins.get;

/**
 * NFC joins a letter with its combining mark. Without it, a ё stored as two characters would slip
 * past the replacement, and й would reach toLatin in two pieces.
 */
const toLower = (text: string) =>
  text.toLocaleLowerCase(uiLocale()).normalize('NFC').replaceAll('ё', 'е');

/** Removes accents and punctuation. The letter й becomes и. */
const normalizeWords = (text: string) =>
  text
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zа-я\d]+/g, ' ')
    .trim();

/**
 * Whether the filter matches a bot's name or role. It also finds Cyrillic names that are typed in
 * Latin letters.
 */
export function matchesBotFilter(filter: string, name: string, description = ''): boolean {
  // A filter of punctuation alone becomes an empty string here, and every text includes that, so
  // such a filter hides no bot.
  const wanted = normalizeWords(toLower(filter));
  const source = toLower(`${name} ${description}`);
  // The order of simplifying and transliterating gives the two Latin spellings. Here "Сергей"
  // becomes "сергеи", which leads to "sergei", while toLatin(source) still sees the й and leads to
  // "sergey".
  const words = normalizeWords(source);
  // Both "Sergei" and "Sergey" are common spellings.
  const spellings = [words, toLatin(words), normalizeWords(toLatin(source))];
  // The filter is tried as typed and in Latin letters, so "юля" also finds "Yulya". It is compared
  // as one phrase: "mira otto" does not find a bot that is just called "Mira".
  return spellings.some((text) => text.includes(wanted) || text.includes(toLatin(wanted)));
}

/**
 * Returns the pinned bots. The first three bots are pinned until the user makes a choice. Deleted
 * bots are left out, because the user could not unpin them.
 */
export const effectivePins = (stored: string[] | null, bots: Pick<Bot, 'id'>[]): string[] => {
  const ids = bots.map(({ id }) => id);
  // The order of the stored ids is kept. With the bots a and b, the stored list ["b", "x"] gives
  // ["b"], and null gives ["a", "b"].
  return stored ? stored.filter((id) => ids.includes(id)) : ids.slice(0, 3);
};

function usePins(bots: Bot[]) {
  const stored = useStore(classicPins, (ids) => ids);
  const pins = effectivePins(stored, bots);
  // Lets toggle keep the same identity across renders and still start from the current pins. With
  // the empty dependency list, reading pins directly would freeze the list of the first render.
  const latest = useRef(pins);
  // Has no dependency list, so it runs after each commit, and before the browser paints. The ref
  // is therefore up to date by the time the user can click a row of the new list.
  useLayoutEffect(() => {
    latest.current = pins;
  });
  const toggle = useCallback((botId: string) => {
    // Passing the effective pins, not the stored ones, means that ids of deleted bots are not
    // carried over into storage.
    classicPins.set(togglePin(latest.current, botId, CLASSIC_PINS));
  }, []);
  return { pins, toggle };
}

interface PinnedBotsProps {
  bots: Bot[];
  selectedId: string | undefined;
  size: number;
}

/**
 * Expects bots that are already filtered, ordered and cut to the limit. A click opens the main
 * thread of the bot.
 */
function PinnedBots({ bots, selectedId, size }: PinnedBotsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  return (
    <section className="pinned-bots" aria-label={t('Закреплённые боты')}>
      {bots.map((bot) => (
        <BotTile
          key={bot.id}
          bot={bot}
          avatar={<ChatMascot bot={bot} size={size} interactive />}
          isSelected={bot.id === selectedId}
          title={bot.name}
          onClick={() => engine.selectThread(bot.id, getMainThreadId(bot))}
        />
      ))}
    </section>
  );
}

function NoBots() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const hasBots = useStore(engine, (state) => state.bots.length > 0);
  const isLoading = useStore(engine, (state) => state.loading);
  // A failure is tested before loading, so nothing is drawn here if both are set. Both matter just
  // while there are no bots at all; after that an empty list gets the text about the filter.
  const hasFailed = useStore(engine, (state) => state.coreError !== null);
  // If the bots could not be loaded, the chat shows the error.
  if (!hasBots && hasFailed) return null;
  if (!hasBots && isLoading) {
    return (
      <div className="bot-list__loading">
        <Skeleton label={t('Загружаем…')} lines={6} />
      </div>
    );
  }
  return (
    <EmptyState
      compact
      icon={<Search />}
      title={t('Боты не найдены')}
      description={
        hasBots
          ? t('Фильтр ищет только по именам и ролям, не по тексту сообщений.')
          : t('Создайте первого ассистента кнопкой с плюсом.')
      }
    />
  );
}

export function ClassicBots({ filter }: { filter: string }) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  const mode = useStore(navigation, (state) => state.navigationMode);
  const showMainBot = useStore(navigation, (state) => state.showMainBot);
  const bots = useStore(engine, (state) => state.bots);
  const selectedId = useStore(engine, (state) => state.selection?.botId);
  // Works on all bots, not just the visible ones, so that a toggle made while the main bot is
  // hidden does not drop its pin.
  const { pins, toggle } = usePins(bots);

  const visible = showMainBot ? bots : bots.filter((bot) => !bot.isDefault);
  const listed = visible.filter((bot) => matchesBotFilter(filter, bot.name, bot.description));
  // Goes through the pins and not the bots, so the tiles follow the order of pinning. A pinned bot
  // that is hidden gives an empty array, which flatMap removes, so no tile gets undefined.
  const pinned = pins
    .flatMap((id) => visible.find((bot) => bot.id === id) ?? [])
    .slice(0, CLASSIC_PINS);
  const isSimple = mode === 'simple';
  return (
    <>
      {!filter && pinned.length > 0 && (
        <PinnedBots bots={pinned} selectedId={selectedId} size={isSimple ? 54 : 44} />
      )}
      <div className="bot-sidebar__caption">
        <span>{filter ? t('Найденные боты') : t('Все боты')}</span>
        <span>{listed.length}</span>
      </div>
      <div className="bot-list-scroll">
        <div className="bot-list">
          {listed.map((bot) => (
            <ClassicBotRow
              key={bot.id}
              bot={bot}
              isSelected={bot.id === selectedId}
              hasCounters={isSimple}
              isPinned={pins.includes(bot.id)}
              canPin={pins.length < CLASSIC_PINS}
              onTogglePin={toggle}
            />
          ))}
        </div>
        {listed.length === 0 && <NoBots />}
        {!filter && (
          <Screen name="ArchivedBotsList" as="background" props={{ variant: 'classic' }} />
        )}
      </div>
    </>
  );
}
