export { activityLabel } from './activityLabel';
export { humanizeStepTitle, toolOfTitle } from './humanizeStepTitle';
export { maskActivitySecrets, redactActivityText } from './maskActivitySecrets';
export { sanitizeToolName } from './sanitizeToolName';
export { stepSubject, subjectOf } from './stepSubject';
export { workingStepLabel } from './workingStepLabel';
