// One script for both sides: the page that the client loads, and the app's document inside it.
import { type AppGeneration, startApp } from './app/startApp';
import { type Generation, startPage } from './page';

const deviceTheme = () =>
  window.matchMedia('(prefers-color-scheme: light)').matches ? 'light' : 'dark';

const { page, generation, theme } = document.currentScript?.dataset ?? {};
if (page) startPage(page as Generation);
else startApp(generation as AppGeneration, theme ?? deviceTheme());
