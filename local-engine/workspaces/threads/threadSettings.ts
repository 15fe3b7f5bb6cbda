import type { Input } from '../../base/http/input';
import {
  APPROVAL_MODES,
  readModelSelection,
  readSentFields,
  SURFACES,
} from '../settings/settingsInput';
import type { ThreadSettings } from './threads';

/** Reads the settings of a thread that a person can change. */
export const readThreadSettings = (input: Input): Partial<ThreadSettings> =>
  readSentFields<ThreadSettings>(input, {
    surface: (field) => input.optionalOneOf(field, SURFACES),
    approvalMode: (field) => input.oneOf(field, APPROVAL_MODES),
    modelSelection: (field) => readModelSelection(input.record(field)),
    projectId: (field) => input.optionalText(field),
  });

/** Checks the settings of a stored thread, including those that only the engine writes. */
export function checkThread(thread: Input): void {
  readThreadSettings(thread);
  for (const flag of ['pinned', 'automation', 'forGuests']) thread.optionalFlag(flag);
  for (const text of ['importedFrom', 'importedTitle', 'contextFrom']) thread.optionalText(text);
  for (const text of ['contextSummary', 'contextOutcomes', 'family']) thread.optionalText(text);
  thread.texts('askedFrom');
  thread.optionalTime('compactedAt');
  thread.optionalRecord('handoff');
}
