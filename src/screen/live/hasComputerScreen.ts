import { neighbours } from '../../shell/screens/neighbours';
import { hasScreen } from '../../shell/screens/table';

/** Whether the live screen of a bot's computer can be opened over the page. */
export const hasComputerScreen = (): boolean =>
  neighbours.liveScreen !== null || hasScreen('LiveScreenModal');
