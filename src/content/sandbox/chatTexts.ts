import { collapseWhitespace } from '../../engine/collapseWhitespace';
import type { Language } from '../../i18n/translate';
import type { CanvasChoice } from './canvasAction';
import type { PickedElement } from './pickedElement';

/** A choice that the user has made in an app. */
export interface CanvasAction extends CanvasChoice {
  artifactTitle: string;
  version?: number;
}

/** Data that an app adds to the user's next message. */
export interface CanvasContext {
  context: string;
  artifactTitle: string;
  summary: string;
}

export interface CanvasPick {
  picked: PickedElement;
  artifactTitle: string;
  version?: number;
}

interface AppError {
  title: string;
  version?: number;
  message: string;
  line: number | null;
}

// Prompts for the bot. Their wording is fixed, so they are not part of the interface
// translations.
const promptTexts = {
  en: {
    choice: (app: string) => `🧩 Canvas ${app} choice: `,
    context: 'Canvas context',
    heal: 'Fix the error in Canvas',
    line: 'line',
    healEnd: 'Send the full corrected code in one block.',
    picked: 'Selected element in Canvas',
    selector: 'selector',
    pickedEnd: 'Edit only this element, keep the rest as is.',
  },
  ru: {
    choice: (app: string) => `🧩 Выбор в Canvas ${app}: `,
    context: 'Контекст Canvas',
    heal: 'Почини ошибку в Canvas',
    line: 'строка',
    healEnd: 'Пришли исправленный код целиком одним блоком.',
    picked: 'Выбранный элемент в Canvas',
    selector: 'селектор',
    pickedEnd: 'Правь точечно только этот элемент, остальное не трогай.',
  },
};

function createFence(tag: string, text: string): string {
  const maxTicks = Math.max(2, ...(text.match(/`+/g) ?? []).map((run) => run.length));
  const ticks = '`'.repeat(maxTicks + 1);
  return `${ticks}${tag}\n${text}\n${ticks}`;
}

const addBlock = (text: string, block: string): string => (text ? `${text}\n\n${block}` : block);

function parseJsonOrNull(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** Formats the user's choice in an app as a message to the bot. */
export function canvasChoiceText(action: CanvasAction, language: Language): string {
  const { artifactTitle, version, label, value } = action;
  const app = `«${artifactTitle}»${version ? ` · v${version}` : ''}`;
  const line = promptTexts[language].choice(app) + label;
  return value ? `${line}\n${createFence('json', value)}` : line;
}

/** Adds the app's context to the user's message. */
export function canvasContextBlock(
  text: string,
  offer: CanvasContext | null | undefined,
  language: Language,
): string {
  if (!offer?.context) return text;
  const isData =
    typeof parseJsonOrNull(offer.context) === 'object' && parseJsonOrNull(offer.context);
  const header = `[${promptTexts[language].context} «${offer.artifactTitle}»]`;
  return addBlock(text, `${header}\n${createFence(isData ? 'json' : 'text', offer.context)}`);
}

/** Creates the message that asks the bot to fix an error in its app. */
export function canvasHealText(error: AppError, language: Language): string {
  const { heal, line, healEnd } = promptTexts[language];
  const version = error.version ? ` v${error.version}` : '';
  const position = error.line ? `, ${line} ${error.line}` : '';
  return `🛠 ${heal} «${error.title}»${version}: «${error.message}»${position}. ${healEnd}`;
}

/** Adds the picked element to the user's message. */
export function pickedElementPrompt(
  text: string,
  pick: CanvasPick | null | undefined,
  language: Language,
): string {
  if (!pick) return text;
  const { picked, selector, pickedEnd } = promptTexts[language];
  const { tag, selector: path, outerHtml, text: words } = pick.picked;
  const version = pick.version ? ` v${pick.version}` : '';
  const header = `[${picked} «${pick.artifactTitle}»${version}: <${tag}> · ${selector} ${path}] ${pickedEnd}`;
  return addBlock(text, `${header}\n${createFence('html', outerHtml || words)}`);
}

/** Summarizes the app's context in one line. */
export function canvasContextSummary(context: string, length = 60): string {
  const data = parseJsonOrNull(context);
  const isRecord = typeof data === 'object' && data !== null && !Array.isArray(data);
  const text = isRecord
    ? Object.entries(data)
        .map(
          ([name, value]) =>
            `${name}: ${typeof value === 'object' ? JSON.stringify(value) : value}`,
        )
        .join(' · ')
    : context;
  return collapseWhitespace(text).slice(0, length);
}
