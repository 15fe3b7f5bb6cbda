// The same script runs in the page that the client loads and in the app's document inside it.

import { reportUserInput } from './app/reportUserInput';
import { type AppGeneration, startApp } from './app/startApp';
import { type Generation, startPage } from './startPage';

const deviceTheme = () =>
  window.matchMedia('(prefers-color-scheme: light)').matches ? 'light' : 'dark';

const dataset = document.currentScript?.dataset ?? {};
const { page, generation, theme, secret } = dataset;
// Removes the secret from the document before the app's own scripts can read it.
delete dataset.secret;
if (secret) reportUserInput(secret);
if (page) startPage(page as Generation);
else startApp(generation as AppGeneration, theme ?? deviceTheme(), dataset);
