export { formatClock } from '../../../i18n/formatTime';
export {
  type ActivityEvent,
  decisionsToActivityEvents,
  earlierStepsToActivityEvents,
  addCardTitles as nameDecisions,
  stepEventStatus,
  toolStepsToActivityEvents,
} from './activityEvents';
export {
  type ActivityDayGroup,
  filterActivityEvents,
  groupByDay,
  isMainThreadOf,
} from './timeline';
