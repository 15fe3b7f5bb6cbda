export { formatClock } from '../../message/formatTime';
export {
  type ActivityEvent,
  decisionChannel,
  decisionSource,
  decisionsToActivityEvents,
  stepEventStatus,
  toolStepsToActivityEvents,
} from './activityEvents';
export {
  type ActivityDayGroup,
  filterActivityEvents,
  groupByDay,
  isMainThreadOf,
} from './timeline';
