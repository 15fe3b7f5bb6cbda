import { translate } from '../../../i18n/translate';

/**
 * The styles in which a bot can redraw the user's photo as an avatar (an "AI twin"). Their labels
 * are not translated.
 */
export const twinStyles = [
  { id: 'editorial', label: 'Editorial Color' },
  { id: '3d', label: '3D Executive' },
  { id: 'pop', label: 'Pop Vector' },
  { id: 'mascot', label: 'Friendly Mascot' },
] as const;
export type TwinStyle = (typeof twinStyles)[number]['id'];

/** Builds a prompt that asks a bot to draw an avatar from an attached photo. */
export function buildTwinPrompt(style: string, colorName: string, botName: string): string {
  const { label } = twinStyles.find(({ id }) => id === style) ?? twinStyles[0];
  return translate(
    'Сделай цветной аватар-двойник в стиле «{value0}» по фото, которое я прикреплю к этому сообщению. Для бота «{value1}». Квадрат 256×256, лицо по центру, живой яркий цвет (не чёрно-белый), однотонный фон цвета «{value2}». Верни картинку PNG/WebP или чистый SVG (только path, circle, rect, gradient — без script, style, ссылок, картинок и шрифтов).',
    { value0: label, value1: botName || 'Tolva', value2: colorName },
  );
}

export function buildMascotPrompt(description: string, colorName: string, botName: string): string {
  return translate(
    'Нарисуй круглый аватар-маскот для бота «{value0}»: {value1}. Основной цвет — «{value2}», яркий и дружелюбный, хорошо читается на 28 px. Верни только чистый SVG с viewBox="0 0 100 100": path, circle, ellipse, rect и gradient — без script, style, ссылок, картинок и шрифтов.',
    {
      value0: botName || 'Tolva',
      value1: description.trim() || translate('весёлый, современный'),
      value2: colorName,
    },
  );
}
