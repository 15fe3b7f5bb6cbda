export { humanizeStepTitle, toolNameFromTitle } from './humanizeStepTitle';
export { maskActivitySecrets, redactActivityText } from './maskActivitySecrets';
export { sanitizeToolName } from './sanitizeToolName';
export { messageStepSubject, stepSubject } from './stepSubject';
export { activityLabel, workingStepLabel } from './workingStepLabel';
