export { formatClock } from '../../../i18n/formatTime';
export {
  type ActivityEvent,
  decisionChannel,
  decisionSource,
  decisionsToActivityEvents,
  earlierStepsToActivityEvents,
  stepEventStatus,
  toolStepsToActivityEvents,
} from './activityEvents';
export {
  type ActivityDayGroup,
  filterActivityEvents,
  groupByDay,
  isMainThreadOf,
} from './timeline';
