import type { Language } from '../../i18n/translate';
import type { CanvasChoice } from './canvasAction';
import { collapse } from './measures';
import type { PickedElement } from './pickedElement';

/** A choice that the user made in an app. */
export interface CanvasAction extends CanvasChoice {
  artifactTitle: string;
  version?: number;
}

/** What an app offers to go with the user's next message. */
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

// These texts go to the bot, which knows them in exactly this form, so they are no interface texts.
const pieces = {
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

function fence(tag: string, text: string): string {
  const longest = Math.max(2, ...(text.match(/`+/g) ?? []).map((run) => run.length));
  const ticks = '`'.repeat(longest + 1);
  return `${ticks}${tag}\n${text}\n${ticks}`;
}

const addBlock = (text: string, block: string): string => (text ? `${text}\n\n${block}` : block);

function parseOrNull(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}

/** The message that tells the bot what the user chose. */
export function canvasChoiceText(action: CanvasAction, language: Language): string {
  const { artifactTitle, version, label, value } = action;
  const app = `«${artifactTitle}»${version ? ` · v${version}` : ''}`;
  const line = pieces[language].choice(app) + label;
  return value ? `${line}\n${fence('json', value)}` : line;
}

/** The user's message with what the app offers. */
export function canvasContextBlock(
  text: string,
  offer: CanvasContext | null | undefined,
  language: Language,
): string {
  if (!offer?.context) return text;
  const isData = typeof parseOrNull(offer.context) === 'object' && parseOrNull(offer.context);
  const header = `[${pieces[language].context} «${offer.artifactTitle}»]`;
  return addBlock(text, `${header}\n${fence(isData ? 'json' : 'text', offer.context)}`);
}

/** The message that asks the bot to repair its app. */
export function canvasHealText(error: AppError, language: Language): string {
  const { heal, line, healEnd } = pieces[language];
  const version = error.version ? ` v${error.version}` : '';
  const place = error.line ? `, ${line} ${error.line}` : '';
  return `🛠 ${heal} «${error.title}»${version}: «${error.message}»${place}. ${healEnd}`;
}

/** The user's message with the element that it is about. */
export function pickedElementPrompt(
  text: string,
  pick: CanvasPick | null | undefined,
  language: Language,
): string {
  if (!pick) return text;
  const { picked, selector, pickedEnd } = pieces[language];
  const { tag, selector: path, outerHtml, text: words } = pick.picked;
  const version = pick.version ? ` v${pick.version}` : '';
  const header = `[${picked} «${pick.artifactTitle}»${version}: <${tag}> · ${selector} ${path}] ${pickedEnd}`;
  return addBlock(text, `${header}\n${fence('html', outerHtml || words)}`);
}

/** One line about what an app offers. */
export function canvasContextSummary(context: string, length = 60): string {
  const data = parseOrNull(context);
  const isRecord = typeof data === 'object' && data !== null && !Array.isArray(data);
  const text = isRecord
    ? Object.entries(data)
        .map(
          ([name, value]) =>
            `${name}: ${typeof value === 'object' ? JSON.stringify(value) : value}`,
        )
        .join(' · ')
    : context;
  return collapse(text).slice(0, length);
}
