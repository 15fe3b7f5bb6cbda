/*
 * Maps each reason for refusing a scanned code, and a photo without a readable code, to the text
 * shown to the user.
 */
import type { ScanProblem } from '../pairing/pairingLinks';

const notFound = 'QR-код не распознан. Наведите камеру ещё раз или введите код вручную.';

/**
 * `photo` is added to the problems of `ScanProblem`, and the `Record` type makes a new problem
 * without a text a compile error.
 */
export const QR_SCAN_ERRORS: Record<ScanProblem | 'photo', string> = {
  'pair-code':
    'Этот QR-код нужен для входа на новом устройстве, а не для авторизации компьютера. На компьютере нажмите «Войти с телефона» — появится QR-код для входа.',
  photo: notFound,
  empty: notFound,
  scheme:
    'Этот QR-код не от Tolva — ссылка отклонена. Нужен адрес Tolva, ваш Mac в той же Wi-Fi или tolva://pair.',
  host: 'Этот QR-код не от Tolva: адрес не похож ни на облако Tolva, ни на ваш компьютер в сети Tailscale, ни на Mac в той же Wi-Fi.',
  userinfo: 'Ссылка отклонена: в ней спрятаны логин или пароль.',
  port: 'Ссылка отклонена: нестандартный порт.',
  path: 'Ссылка отклонена: это не страница подключения Tolva.',
  code: 'В QR-коде нет кода подключения.',
};
