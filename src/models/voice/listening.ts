import { hasScreen } from '../../shell/screens/table';

// What listens to the user joins the composer as screens; its settings appear with it.
export const hasDictation = (): boolean => hasScreen('DictationControl');
export const hasCalls = (): boolean => hasScreen('LiveCallControl');
export const hasWholeVoice = (): boolean => hasDictation() && hasCalls();
