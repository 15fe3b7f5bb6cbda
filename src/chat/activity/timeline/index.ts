export { formatClock } from '../../../i18n/formatTime';
export {
  type ActivityEvent,
  addCardTitles as nameDecisions,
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
