/** Creates text that looks random, like a key. The same seed always gives the same text. */
const letters = (seed: number, length: number): string => {
  let text = '';
  for (let value = seed * 7919 + 1; text.length < length; value = (value * 48271) % 2147483647) {
    text += value.toString(36);
  }
  return text.slice(0, length);
};

/**
 * The forms in which users paste secrets, such as an API key or a password in a sentence. Each
 * function returns the whole text and the secret in it.
 */
const shapes: ((secret: (length: number) => string) => [text: string, secret: string])[] = [
  (createSecret) => [`sk-${createSecret(40)}`, createSecret(40)],
  (createSecret) => [`sk-ant-${createSecret(40)}`, createSecret(40)],
  (createSecret) => [`sk_live_${createSecret(24)}`, createSecret(24)],
  (createSecret) => [`ghp_${createSecret(36)}`, createSecret(36)],
  (createSecret) => [`github_pat_${createSecret(40)}`, createSecret(40)],
  (createSecret) => [`glpat-${createSecret(20)}`, createSecret(20)],
  (createSecret) => [`xoxb-${createSecret(30)}`, createSecret(30)],
  (createSecret) => [`AKIA${createSecret(16).toUpperCase()}`, createSecret(16).toUpperCase()],
  (createSecret) => [`AIza${createSecret(35)}`, createSecret(35)],
  (createSecret) => [`hf_${createSecret(34)}`, createSecret(34)],
  (createSecret) => [`npm_${createSecret(36)}`, createSecret(36)],
  (createSecret) => [`whsec_${createSecret(32)}`, createSecret(32)],
  (createSecret) => [
    `eyJ${createSecret(20)}.${createSecret(30)}.${createSecret(30)}`,
    createSecret(30),
  ],
  (createSecret) => [`Authorization: Bearer ${createSecret(32)}`, createSecret(32)],
  (createSecret) => [`postgres://ada:${createSecret(12)}@db.example/app`, createSecret(12)],
  (createSecret) => [`password: ${createSecret(12)}`, createSecret(12)],
  (createSecret) => [`Пароль = ${createSecret(12)}`, createSecret(12)],
  (createSecret) => [`{"password": "${createSecret(14)}"}`, createSecret(14)],
  (createSecret) => [`client_secret='${createSecret(24)}'`, createSecret(24)],
  (createSecret) => [
    `-----BEGIN PRIVATE KEY-----\n${createSecret(64)}\n-----END PRIVATE KEY-----`,
    createSecret(64),
  ],
];

/** One hundred secrets of all formats, each with its surrounding text. */
export const plantedSecrets = Array.from({ length: 100 }, (_, index) => {
  const shape = shapes[index % shapes.length] as (typeof shapes)[number];
  const [text, secret] = shape((length) => letters(index + 1, length));
  return { text, secret };
});
