/*
 * Maps the codes for form faults, sign-in methods and server states to Russian texts, which the
 * form and the panel pass to `t` before showing them. The `Record` types make the compiler demand
 * a text for each code, so a new code cannot be forgotten here.
 */
import type { FieldFault, SignInMethod } from '../../engine/computers/validateServerForm';
import type { VpsServer } from './serversApi';

export const faultTexts: Record<FieldFault, string> = {
  required: 'Обязательное поле',
  leading_dash: 'Не может начинаться с «-»',
  metachar: 'Недопустимые символы (пробелы, ; | & $ ` и т. п.)',
  proxycommand: 'ProxyCommand запрещён',
  invalid_host: 'Введите домен, IPv4 или IPv6',
  invalid_port: 'Порт 1–65535',
  invalid_username: 'Латиница, цифры, _ . - (до 32)',
  invalid_alias: 'Латиница, цифры, _ . - (до 64)',
  invalid_key_path: 'Путь вида ~/.ssh/id_ed25519 или /Users/…/key',
  invalid_label: 'До 64 символов, без < > ` $ \\',
  invalid_auth: 'Выберите способ входа',
};

export const methodTexts: Record<SignInMethod, string> = {
  ssh_agent: 'Ключ из ssh-agent',
  key_path: 'Путь к ключу',
  ssh_alias: 'Алиас из ~/.ssh/config',
};

/**
 * The keys match the `statuses` list in `serversApi`.
 */
export const statusTexts: Record<VpsServer['status'], string> = {
  untested: 'Ещё не проверен',
  reachable: 'Доступен',
  auth_failed: 'Вход по ключу не удался',
  unreachable: 'Недоступен',
};
