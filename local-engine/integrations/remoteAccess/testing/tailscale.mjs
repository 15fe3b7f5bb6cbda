// A fake `tailscale` program. It reads its status from a file. `serve` accepts HTTPS requests and
// forwards them as if a phone in the tailnet had sent them.
import { readFileSync } from 'node:fs';
import { request } from 'node:http';
import { createServer } from 'node:https';
import { join } from 'node:path';

const [, , folder, verb, ...args] = process.argv;
const read = (name) => readFileSync(join(folder, name), 'utf8');
const { denied, from = '100.64.0.7', ...status } = JSON.parse(read('status.json'));
if (denied) {
  console.error(denied);
  process.exit(1);
}
if (verb === 'status') {
  console.log(JSON.stringify(status));
} else {
  const port = Number(args[0].replace('--https=', ''));
  const options = { key: read('key.pem'), cert: read('cert.pem') };
  createServer(options, (asked, answer) => {
    const headers = { ...asked.headers, 'x-forwarded-for': from, 'x-forwarded-proto': 'https' };
    const call = request(args[1], { method: asked.method, path: asked.url, headers }, (found) => {
      answer.writeHead(found.statusCode, found.headers);
      found.pipe(answer).on('error', () => {});
      found.on('error', () => answer.destroy());
    });
    call.on('error', () => answer.destroy());
    answer.on('close', () => call.destroy());
    asked.pipe(call);
  }).listen(port, '127.0.0.1', () => console.log('Available within your tailnet:'));
}
