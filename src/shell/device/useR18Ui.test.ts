// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { onPageEvent } from '../../engine/pageEvents';
import { isR18UiOn, setR18Ui } from './useR18Ui';

it('stores the interface, and tells other code in the page whether the current one is on', () => {
  const listener = vi.fn();
  const stop = onPageEvent('tolva:mascot-r18', (detail) => listener(detail));
  for (const isOn of [false, true]) {
    // setR18Ui writes the choice to storage before it emits the event, so after each pass both the
    // stored value and the listener's last call match isOn.
    setR18Ui(isOn);
    expect(isR18UiOn('')).toBe(isOn);
    expect(listener).toHaveBeenLastCalledWith({ ui: isOn });
  }
  stop();
});
