import { useEffect, useState } from 'react';
import { translate } from '../../i18n/translate';
import type { BrowserDriver, ViewportMode } from '../browser/driver';
import { gainControl } from '../browser/gainControl';

const NOTE_FOR = 2600;

interface SwitchOptions {
  driver: BrowserDriver | null;
  isHeldElsewhere: boolean;
  onTake: () => Promise<boolean>;
  onAfter?: () => void;
}

export type ViewportSwitch = ReturnType<typeof useViewportSwitch>;

/** Shows the page of the bot's browser as a phone or a large window does, taking control for it. */
export function useViewportSwitch({ driver, isHeldElsewhere, onTake, onAfter }: SwitchOptions) {
  const [mode, setMode] = useState<ViewportMode>('fill');
  const [busy, setBusy] = useState(false);
  const [note, setNote] = useState<string | null>(null);

  useEffect(() => setMode(driver?.viewportMode() ?? 'fill'), [driver]);
  useEffect(() => {
    if (!note) return;
    const timer = setTimeout(() => setNote(null), NOTE_FOR);
    return () => clearTimeout(timer);
  }, [note]);

  async function change(next: ViewportMode): Promise<void> {
    if (!driver || busy) return;
    const heldNote = translate('Браузером управляют в другом окне');
    if (isHeldElsewhere) return setNote(heldNote);
    setBusy(true);
    if (!(await gainControl(driver, onTake))) setNote(heldNote);
    else if (await driver.setViewport(next)) {
      setMode(next);
      onAfter?.();
    } else setNote(translate('Не удалось переключить вид'));
    setBusy(false);
  }

  return { mode, busy, note, change };
}
