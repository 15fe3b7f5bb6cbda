export { activityLabel } from './activityLabel';
export { humanizeStepTitle, toolOfTitle } from './humanizeStepTitle';
export { maskActivitySecrets, redactActivityText } from './maskActivitySecrets';
export { sanitizeToolName } from './sanitizeToolName';
export { workingStepLabel } from './workingStepLabel';
