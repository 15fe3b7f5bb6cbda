// One script for both sides: the page that the client loads, and the app's document inside it.
import { type AppGeneration, startApp } from './app/startApp';
import { reportTouches } from './app/touches';
import { type Generation, startPage } from './page';

const deviceTheme = () =>
  window.matchMedia('(prefers-color-scheme: light)').matches ? 'light' : 'dark';

const facts = document.currentScript?.dataset ?? {};
const { page, generation, theme, secret } = facts;
// Before the app can read it.
delete facts.secret;
if (secret) reportTouches(secret);
if (page) startPage(page as Generation);
else startApp(generation as AppGeneration, theme ?? deviceTheme(), facts);
