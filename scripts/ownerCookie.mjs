/**
 * Opens the address that the engine prints, as the owner's browser does. Returns the cookie that lets
 * requests from this computer act as the owner, as "name=value".
 */
export async function fetchOwnerCookie(address) {
  const { hash, port } = new URL(address);
  const answer = await fetch(`http://127.0.0.1:${port}/api/auth/pair`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ code: hash.replace('#code=', '') }),
  });
  const cookies = answer.headers.getSetCookie().map((line) => line.split(';', 1)[0]);
  const cookie = cookies.find((one) => one.startsWith('tolva_owner_'));
  if (!cookie) throw new Error(`The engine gave no owner's cookie for ${address}.`);
  return cookie;
}
