/** Returns random-looking letters that are unique for each seed. */
const letters = (seed: number, length: number): string => {
  let text = '';
  for (let value = seed * 7919 + 1; text.length < length; value = (value * 48271) % 2147483647) {
    text += value.toString(36);
  }
  return text.slice(0, length);
};

/** Text formats in which users paste secrets. Each returns the text and its secret. */
const shapes: ((secret: (length: number) => string) => [text: string, secret: string])[] = [
  (any) => [`sk-${any(40)}`, any(40)],
  (any) => [`sk-ant-${any(40)}`, any(40)],
  (any) => [`sk_live_${any(24)}`, any(24)],
  (any) => [`ghp_${any(36)}`, any(36)],
  (any) => [`github_pat_${any(40)}`, any(40)],
  (any) => [`glpat-${any(20)}`, any(20)],
  (any) => [`xoxb-${any(30)}`, any(30)],
  (any) => [`AKIA${any(16).toUpperCase()}`, any(16).toUpperCase()],
  (any) => [`AIza${any(35)}`, any(35)],
  (any) => [`hf_${any(34)}`, any(34)],
  (any) => [`npm_${any(36)}`, any(36)],
  (any) => [`whsec_${any(32)}`, any(32)],
  (any) => [`eyJ${any(20)}.${any(30)}.${any(30)}`, any(30)],
  (any) => [`Authorization: Bearer ${any(32)}`, any(32)],
  (any) => [`postgres://ada:${any(12)}@db.example/app`, any(12)],
  (any) => [`password: ${any(12)}`, any(12)],
  (any) => [`Пароль = ${any(12)}`, any(12)],
  (any) => [`{"password": "${any(14)}"}`, any(14)],
  (any) => [`client_secret='${any(24)}'`, any(24)],
  (any) => [`-----BEGIN PRIVATE KEY-----\n${any(64)}\n-----END PRIVATE KEY-----`, any(64)],
];

/** One hundred secrets of all formats, each with its surrounding text. */
export const plantedSecrets = Array.from({ length: 100 }, (_, index) => {
  const shape = shapes[index % shapes.length] as (typeof shapes)[number];
  const [text, secret] = shape((length) => letters(index + 1, length));
  return { text, secret };
});
