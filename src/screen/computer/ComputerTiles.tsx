/*
 * Lets the user choose where a bot works, as a radio group of tiles. `listTiles` derives the tiles
 * on each render from the bot, the engine's instances and surface status, the best computers
 * found, and whether the user is on a Mac. A click opens the setup of a place, explains why it
 * cannot be used, or saves it through the engine. The marked tile follows the bot's record, not
 * the click, so it moves when that record changes.
 */
import {
  Cloud,
  Globe,
  Laptop,
  type LucideIcon,
  MessageSquare,
  ServerCog,
  Sparkles,
} from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { effectiveSurface } from '../../engine/computerGuards';
import { emitPageEvent } from '../../engine/pageEvents';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { detectPlatform } from '../../shell/device/installer';
import type { Surface } from '../../shell/engineState/types';
import { radioGroupArrowKeys } from '../../shell/kit/radioKeys';
import { useListFocus } from '../../shell/kit/useListFocus';
import { useStore } from '../../shell/kit/useStore';
import { type BestComputers, lazyFunctions } from '../../shell/screens/lazyFunctions';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { botDisplayName } from '../browser/browserNotice';
import { listTiles, type Tile } from './listTiles';

/**
 * The `Record` type requires an icon for each surface, so adding a surface without one fails the
 * type check.
 */
const icons: Record<Surface, LucideIcon> = {
  auto: Sparkles,
  cloud: Cloud,
  vm: ServerCog,
  local: Laptop,
  browser: Globe,
  chat: MessageSquare,
};

/**
 * A relative path, so the download comes from the host that serves the app.
 */
const installerUrl = '/api/desktop/download?platform=mac&arch=arm64&format=pkg';

/**
 * For places that are not set up yet: the hint on the tile, and the function that opens the
 * setup.
 */
const setupActions: Record<Exclude<Tile['action'], 'select'>, { hint: string; run: () => void }> = {
  setup: {
    hint: 'Подключить',
    run: () => emitPageEvent('tolva:open-settings', { tab: 'computers' }),
  },
  'computer-setup': {
    hint: 'Настроить',
    run: () => emitPageEvent('tolva:open-computer-setup', { autoConnect: false }),
  },
  'desktop-app': {
    hint: 'Скачать / открыть Tolva на Mac',
    // `void` drops the window that `open` returns, because `run` has no result. With `noopener`
    // the new tab gets no reference to this page.
    run: () => void window.open(installerUrl, '_blank', 'noopener,noreferrer'),
  },
};

/**
 * The comparison also narrows the type: after it, `action` can only be a key of `setupActions`.
 */
const getSetupAction = ({ action }: Tile) =>
  action === 'select' ? undefined : setupActions[action];

/** The text below the name of a place. */
function describeTile(tile: Tile, isChosen: boolean, isSaving: boolean): string {
  // The first match wins, so a chosen tile does not mention its setup. With the status "S" and the
  // action `setup`, a tile reads "S · Подключить", but "Выбрано · S" once it is chosen.
  if (isSaving) return translate('Сохраняем…');
  if (isChosen) return `${translate('Выбрано')} · ${tile.status}`;
  const setupAction = getSetupAction(tile);
  return setupAction ? `${tile.status} · ${translate(setupAction.hint)}` : tile.status;
}

/** Selects the place where the bot works. */
export function ComputerTiles({ bot, threadId }: { bot: Bot; threadId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const titleId = useId();
  // The function form detects the platform once on mounting instead of on each render.
  const [isOnMac] = useState(() => detectPlatform().startsWith('mac'));
  const instances = useStore(engine, (state) => state.instances);
  const surfaceStatus = useStore(engine, (state) => state.surfaceStatus);
  const [bestComputers, setBestComputers] = useState<BestComputers>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: loads again with each new `surfaceStatus`
  useEffect(() => {
    // The cleanup sets this to false, so a late answer for an earlier bot or status cannot
    // overwrite a newer one.
    let isShown = true;
    // A failed search is ignored on purpose by the empty handler: the tiles keep the result they
    // have, or do without one.
    lazyFunctions.computers.findBest(engine, bot.id).then(
      (found) => isShown && setBestComputers(found),
      () => {},
    );
    return () => {
      isShown = false;
    };
  }, [engine, bot.id, surfaceStatus]);
  const [saving, setSaving] = useState<Surface | null>(null);
  const [note, setNote] = useState<string | null>(null);
  // Saving disables the tiles, and a disabled button cannot keep the focus, so the hook is told
  // when saving runs.
  const group = useListFocus<HTMLDivElement>(saving !== null, 'button');

  const chosen = effectiveSurface(bot);
  const status = { instances, surfaceStatus };
  const tiles = listTiles(bot, threadId, status, bestComputers, isOnMac);

  async function choose(tile: Tile): Promise<void> {
    setNote(null);
    const { preset, reason } = tile;
    const setupAction = getSetupAction(tile);
    // Setup comes before the other checks, so a place that still needs it opens its setup even if
    // it is already the chosen one.
    if (setupAction) return setupAction.run();
    if (reason) return setNote(reason);
    // Nothing to save, but a note from an earlier click is already gone by now.
    if (preset === chosen) return;
    // Disables all tiles until the request ends, so a second choice cannot overtake this one, and
    // marks this tile as the one being saved.
    setSaving(preset);
    const isSaved = await engine.saveSurface(bot.id, threadId, 'bot', preset);
    setSaving(null);
    if (!isSaved) setNote(t('Не удалось переключить. Посмотрите сообщение выше и повторите.'));
  }

  return (
    <section className="comp589-where">
      <h3 id={titleId}>{t('Где работает {value0}', { value0: botDisplayName(bot.name) })}</h3>
      <div
        ref={group}
        className="comp589-tiles"
        role="radiogroup"
        aria-labelledby={titleId}
        tabIndex={-1}
        onKeyDown={radioGroupArrowKeys}
      >
        {tiles.map((tile) => {
          const { preset, title, tone, action } = tile;
          const Icon = icons[preset];
          // Only the chosen tile is in the Tab order; the arrow key handler of the group serves
          // the others.
          const isChosen = preset === chosen;
          return (
            // biome-ignore lint/a11y/useSemanticElements: arrow keys select native radio buttons, and each selection is saved at once
            <button
              key={preset}
              type="button"
              role="radio"
              className={isChosen ? 'comp589-tile is-selected' : 'comp589-tile'}
              aria-checked={isChosen}
              tabIndex={isChosen ? 0 : -1}
              disabled={saving !== null}
              data-comp589-tone={tone}
              data-comp589-action={action}
              onClick={() => choose(tile)}
            >
              <Icon aria-hidden="true" />
              <span>
                <strong>{title}</strong>
                <small>{describeTile(tile, isChosen, preset === saving)}</small>
              </span>
            </button>
          );
        })}
      </div>
      {note && <p role="status">{note}</p>}
    </section>
  );
}
