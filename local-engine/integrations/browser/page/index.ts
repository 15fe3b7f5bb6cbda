// Runs in the isolated world of each page, which the page's own scripts cannot reach.
import { watchFields } from './fields';
import { watchPresses } from './layers';
import { guardPresses } from './pressGuard';

export { findArrowChoice } from './arrowKeys';
export { addRoles } from './controls';
export { describePress } from './describePress';
export { isFilledIn, listWritten } from './fields';
export { fillElement, isSecretField, offersChoices, showsBeside, typeDigit } from './fillFields';
export { findLink, listLinks } from './links';
export { readPlace } from './places';
export { beginPress, endPress } from './pressGuard';
export { findPriceLines } from './priceLines';
export { readProse } from './prose';
export { saysSearch } from './searchForms';
export { findFieldPlace, listButtonsBefore } from './textFields';

// Loading this module already has side effects: these calls run as it is evaluated, before a
// caller can use any of the exports.
guardPresses();
// Presses are noted only from here on. Until the first trusted `pointerdown`, `getOpener()`
// returns null and `findLayer()` finds no layer, even for a menu that is already open.
watchPresses();
watchFields();
