// Runs in the isolated world of each page, which the page's own scripts cannot reach.
import { watchPresses } from './layers';

export { describePress } from './describePress';
export { fillElement, isSecretField, typeDigit } from './fillFields';
export { findPriceLines } from './priceLines';

watchPresses();
