import { loadAllTexts } from './loadTexts';

await loadAllTexts();
