// Safari's engine under a test's hand. Playwright can't steer the one that Linux brings, but its driver takes HTTP calls.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { expect } from '@playwright/test';

async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

export type Safari = Awaited<ReturnType<typeof openSafari>>;

/** A window of its own, on a screen that nobody sees. `browser` is what `safariPath` has found. */
export async function openSafari(browser: string) {
  const screen = spawn('Xvfb', ['-displayfd', '1'], { stdio: ['ignore', 'pipe', 'ignore'] });
  const [display] = (await once(screen.stdout, 'data')) as [Buffer];
  const port = await findFreePort();
  const driver = spawn('WebKitWebDriver', ['-p', String(port)], {
    // Where there is a desktop, the window would rather open on that.
    env: { ...process.env, DISPLAY: `:${String(display).trim()}`, GDK_BACKEND: 'x11' },
    stdio: 'ignore'
  });
  function close(): void {
    driver.kill();
    screen.kill();
  }
  process.once('exit', close); // A test that ends before it has its window can't close it.

  let session = '';
  async function ask<T>(method: string, path: string, body?: object): Promise<T> {
    const response = await fetch(`http://127.0.0.1:${port}${session}${path}`, { method, body: JSON.stringify(body) });
    const { value } = (await response.json()) as { value: T };
    if (!response.ok) throw new Error(`${path}: ${JSON.stringify(value)}`);
    return value;
  }
  await expect(() => ask('GET', '/status')).toPass();
  // Only with this flag does it follow Safari's rule for sound.
  const args = ['--automation', '--media-playback-requires-user-gesture=true'];
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': { binary: browser, args } } };
  session = `/session/${(await ask<{ sessionId: string }>('POST', '/session', { capabilities })).sessionId}`;

  /** Waits until the element is there and can be used. */
  const use = (selector: string, action: 'click' | 'clear' | 'value', body = {}) =>
    expect(async () => {
      const found = await ask<Record<string, string>>('POST', '/element', { using: 'css selector', value: selector });
      await ask('POST', `/element/${Object.values(found)[0]}/${action}`, body);
    }).toPass();

  return {
    goto: (url: string) => ask('POST', '/url', { url }),
    reload: () => ask('POST', '/refresh', {}),
    evaluate: <T>(read: () => T) => ask<T>('POST', '/execute/sync', { script: `return (${read})()`, args: [] }),
    press: (selector: string) => use(selector, 'click'),
    async fill(selector: string, text: string) {
      await use(selector, 'clear');
      await use(selector, 'value', { text });
    },
    close
  };
}
