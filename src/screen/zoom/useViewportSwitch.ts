/*
 * Holds the layout mode, a busy flag and a short-lived note for the layout buttons. A change first
 * needs a driver and control of the browser, and the mode follows only after the driver confirms
 * it, so a failure keeps the old button pressed.
 */
import { useEffect, useState } from 'react';
import { translate } from '../../i18n/translate';
import type { BrowserDriver, ViewportMode } from '../browser/browserDriver';
import { ensureControl } from '../browser/ensureControl';

const NOTE_MS = 2600;

interface ViewportSwitchOptions {
  driver: BrowserDriver | null;
  isHeldElsewhere: boolean;
  onTake: () => Promise<boolean>;
  onAfter?: () => void;
}

export type ViewportSwitch = ReturnType<typeof useViewportSwitch>;

/**
 * Switches the page of the bot's browser between phone and desktop layout. Takes control if
 * necessary.
 */
export function useViewportSwitch({
  driver,
  isHeldElsewhere,
  onTake,
  onAfter,
}: ViewportSwitchOptions) {
  const [mode, setMode] = useState<ViewportMode>('fill');
  const [busy, setBusy] = useState(false);
  const [note, setNote] = useState<string | null>(null);

  // A new driver brings its own mode; without one the mode falls back to `fill`.
  useEffect(() => setMode(driver?.viewportMode() ?? 'fill'), [driver]);
  useEffect(() => {
    if (!note) return;
    // Repeating the same text does not restart the timer, because the state stays equal: a second
    // refusal after 2000 ms still disappears at 2600 ms.
    const timer = setTimeout(() => setNote(null), NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);

  async function change(next: ViewportMode): Promise<void> {
    if (!driver || busy) return;
    const heldElsewhereText = translate('Браузером управляют в другом окне');
    if (isHeldElsewhere) return setNote(heldElsewhereText);
    setBusy(true);
    if (!(await ensureControl(driver, onTake))) setNote(heldElsewhereText);
    else if (await driver.setViewport(next)) {
      setMode(next);
      onAfter?.();
    } else setNote(translate('Не удалось переключить вид'));
    setBusy(false);
  }

  return { mode, busy, note, change };
}
