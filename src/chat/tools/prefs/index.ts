export { chatAccentFamily, chatAccentVars, useChatAccent } from './chatAccent';
export {
  GENERAL_PREF_DEFAULTS,
  GENERAL_PREF_KEYS,
  GENERAL_PREFS_EVENT,
  readGeneralPref,
  setGeneralPref,
  useGeneralPref,
} from './generalPrefs';
