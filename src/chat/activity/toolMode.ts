import { oneOf } from '../../engine/records/coerce';
import { storedValue } from '../../engine/storedValue';
import { useStore } from '../../shell/kit/useStore';

export { toolActivityModeFor } from '../../shell/device/capabilities';

export type ToolActivityMode = 'compact' | 'hidden' | 'detailed';

export const TOOL_ACTIVITY_MODE_KEY = 'tolva_tool_activity_mode';

const toolActivityMode = storedValue<ToolActivityMode>({
  key: TOOL_ACTIVITY_MODE_KEY,
  initial: 'compact',
  read: (text) => oneOf(text, ['compact', 'hidden', 'detailed']),
});

/** How much of the bots' tool activity the chat shows. The setting applies to all tabs. */
export const useToolActivityMode = () => useStore(toolActivityMode, (mode) => mode);

export const setToolActivityMode = toolActivityMode.set;
