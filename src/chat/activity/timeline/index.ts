export { formatClock } from '../../../i18n/formatTime';
export {
  type ActivityEvent,
  decisionsToActivityEvents,
  earlierStepsToActivityEvents,
  nameDecisions,
  stepEventStatus,
  toolStepsToActivityEvents,
} from './activityEvents';
export { channelWord, sourceWord } from './decisionWords';
export {
  type ActivityDayGroup,
  filterActivityEvents,
  groupByDay,
  isMainThreadOf,
} from './timeline';
