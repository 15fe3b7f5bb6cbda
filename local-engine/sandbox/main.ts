// One script for both sides: the page that the client loads, and the app's document inside it.
import { startApp } from './app/startApp';
import { type Generation, startPage } from './page';

const { page, generation, theme } = document.currentScript?.dataset ?? {};
if (page) startPage(page as Generation);
else startApp(generation as Generation, theme ?? 'dark');
