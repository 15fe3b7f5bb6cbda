/*
 * Renders a native button with classes for its variant and size, and adds a tooltip when it is
 * disabled without an explanation.
 */
import type { ButtonHTMLAttributes, Ref } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import './Button.css';

export type ButtonVariant = 'secondary' | 'primary' | 'ghost' | 'danger';
export type ButtonSize = 'md' | 'sm' | 'icon';

export interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  variant?: ButtonVariant;
  size?: ButtonSize;
  ref?: Ref<HTMLButtonElement>;
}

/**
 * `type` defaults to `button`, because a plain HTML button inside a form would submit it.
 */
export function Button({
  variant = 'secondary',
  size = 'md',
  className = '',
  type = 'button',
  title,
  ...rest
}: ButtonProps) {
  const { t } = useI18n();
  // An empty `title` counts as missing, so a disabled button with one still gets the hint.
  const needsHint = rest.disabled && !title && !rest['aria-describedby'];
  return (
    <button
      {...rest}
      type={type}
      className={`button button--${variant} button--${size} ${className}`.trim()}
      title={
        needsHint
          ? t('Пока недоступно: заполните поля выше или дождитесь завершения текущего действия.')
          : title
      }
    />
  );
}
