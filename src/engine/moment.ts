export { isUsableTime, MAX_TIME } from '../i18n/isUsableTime';
