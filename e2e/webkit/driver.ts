/** Drives WebKitGTK through its WebDriver on a virtual screen. It has a mouse and a keyboard, but no touch. */
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { createServer, request, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { Company } from '../company.ts';
import { serveApp } from '../web-server.ts';

export const CONTROL = '\uE009';
export const ENTER = '\uE007';

async function listen(server: Server): Promise<number> {
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return (server.address() as AddressInfo).port;
}

/** Repeats a step until it succeeds, because WebDriver waits for nothing by itself. */
export async function until<T>(attempt: () => Promise<T>): Promise<T> {
  for (const end = Date.now() + 60_000; ; await wait(100)) {
    try {
      return await attempt();
    } catch (error) {
      if (Date.now() > end) throw error;
    }
  }
}

/** Starts a proxy that leads WebKit, which has no resolver rules, from *.localhost:3000 to the test's servers. */
async function startProxy(companyPort: number, appPort: string) {
  const state = { isCut: false, reached: [] as string[] };
  const server = createServer((asked, answer) => {
    const { port, pathname, search } = new URL(asked.url!);
    const isCompany = port === '3000';
    if (isCompany && state.isCut) return void asked.socket.destroy();
    const { method, headers } = asked;
    const target = { host: '127.0.0.1', port: isCompany ? companyPort : appPort };
    const onward = request({ ...target, method, headers, path: pathname + search }, (reply) => {
      state.reached.push(`${method} ${pathname} ${reply.statusCode}`);
      reply.pipe(answer.writeHead(reply.statusCode!, reply.headers));
    });
    asked.pipe(onward.on('error', () => answer.destroy()));
  });
  return { state, server, port: await listen(server) };
}

async function startDriver() {
  for (const program of ['Xvfb', 'WebKitWebDriver']) {
    const isMissing = spawnSync(program, ['-help']).error;
    assert.ok(!isMissing, `${program} is missing: apt-get install webkit2gtk-driver xvfb`);
  }
  const probe = createServer();
  const port = await listen(probe);
  probe.close();
  // Without a window manager only the window under the pointer, in the middle of the screen, has the focus.
  // So the screen must be less than twice the window's size.
  const screen = spawn('Xvfb', ['-displayfd', '1', '-screen', '0', '800x1000x24'], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  const DISPLAY = `:${parseInt(String(await once(screen.stdout, 'data')))}`;
  // Without a real locale, navigator.language is "C".
  const env = { ...process.env, DISPLAY, LANG: 'en_US.UTF-8', LC_ALL: '' };
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], { env, stdio: 'ignore' });
  await until(() => fetch(`http://127.0.0.1:${port}/status`));
  return { port, stop: () => [driver, screen].forEach((child) => child.kill()) };
}

/** Starts a company, serves dist/ and opens a window of a phone's size. A selector that begins with "/" is an XPath. */
export async function startWebKit() {
  const driver = await startDriver();
  const [company, app] = [await Company.start(), await serveApp('dist')];
  const proxy = await startProxy(company.port, new URL(app.url).port);

  let session = '';
  async function send<T>(path: string, body?: object, method = body ? 'POST' : 'GET'): Promise<T> {
    const address = `http://127.0.0.1:${driver.port}/session${session}${path}`;
    const reply = await fetch(address, { method, body: JSON.stringify(body) });
    const { value } = (await reply.json()) as { value: T };
    if (!reply.ok) throw new Error(`${path} ${JSON.stringify(body)}: ${JSON.stringify(value)}`);
    return value;
  }
  async function find(value: string): Promise<string> {
    const using = value.startsWith('/') ? 'xpath' : 'css selector';
    return `/element/${Object.values(await send<object>('/element', { using, value }))[0]}`;
  }
  const run = <T>(script: string, ...args: unknown[]) => send<T>('/execute/sync', { script, args });
  const textOf = (css: string) =>
    run<string | null>(
      'const it = document.querySelector(arguments[0]); return it?.getClientRects().length ? it.innerText : null',
      css,
    );

  const browser = {
    run,
    company,
    /** The requests that have reached the servers, such as "POST /app/auth 200". */
    reached: proxy.state.reached,
    open: (path: string) => send('/url', { url: app.url + path }),
    /**
     * Clicks an element once sheets have stopped moving, because a click goes to where its target was. What moves for
     * longer is a spinner, or the bar of an alert that counts its time.
     */
    click: (selector: string) =>
      until(async () => {
        const element = await find(selector);
        const isMoving = await run(`return document.getAnimations().some((one) =>
          one.playState === 'running' && one.effect.getComputedTiming().endTime < 2000)`);
        assert.ok(!isMoving, 'The page is still moving.');
        assert.ok(await send(`${element}/enabled`), `${selector} is disabled.`);
        await send(`${element}/click`, {});
      }),
    /** Focuses an element for `press`, with retries: a page that is still busy may move the focus away once more. */
    focus: (css: string) =>
      until(async () => {
        await browser.click(css);
        const hasFocus = 'return document.querySelector(arguments[0]).matches(":focus")';
        assert.ok(await run(hasFocus, css), `${css} has no focus.`);
      }),
    type: (selector: string, text: string) =>
      until(async () => send(`${await find(selector)}/value`, { text })),
    /** Scrolls an element to the middle: a click into something large would else meet what covers its end. */
    reveal: (css: string) =>
      until(() =>
        run(`document.querySelector(arguments[0]).scrollIntoView({ block: 'center' })`, css),
      ),
    /** Draws a stroke from the middle of an element with the mouse. */
    async stroke(selector: string) {
      const [, , id] = (await find(selector)).split('/');
      const origin = { 'element-6066-11e4-a52e-4f735466cecf': id };
      const to = (x: number, y: number) => ({ type: 'pointerMove', origin, x, y, duration: 50 });
      const button = (type: string) => ({ type, button: 0 });
      const actions = [
        to(0, 0),
        button('pointerDown'),
        to(40, 20),
        to(60, -20),
        button('pointerUp'),
      ];
      await send('/actions', { actions: [{ type: 'pointer', id: 'mouse', actions }] });
    },
    /** Types into the element that has the focus, while the keys in `held` stay down. */
    press(text: string, held = '') {
      const each = (keys: string, ...types: string[]) =>
        [...keys].flatMap((value) => types.map((type) => ({ type, value })));
      const actions = [
        ...each(held, 'keyDown'),
        ...each(text, 'keyDown', 'keyUp'),
        ...each(held, 'keyUp'),
      ];
      return send('/actions', { actions: [{ type: 'key', id: 'keyboard', actions }] });
    },
    expectText: (css: string, pattern = /^/) =>
      until(async () =>
        assert.match((await textOf(css))!, pattern, `${css} should show ${pattern}`),
      ),
    expectGone: (css: string) => until(async () => assert.equal(await textOf(css), null)),
    expectValue: (css: string, value: string) =>
      until(async () =>
        assert.equal(await run('return document.querySelector(arguments[0]).value', css), value),
      ),
    /** Switches the network: the proxy cuts the connections, and the page is told, as WebDriver has no flight mode. */
    async setOnline(isOnline: boolean) {
      proxy.state.isCut = !isOnline;
      await run(`Object.defineProperty(navigator, 'onLine', { value: ${isOnline}, configurable: true });
        dispatchEvent(new Event('${isOnline ? 'online' : 'offline'}'))`);
    },
    /** Takes a picture of the window, as a PNG. */
    screenshot: async () => Buffer.from(await send<string>('/screenshot'), 'base64'),
    /** Whether all that is painted in an element's box has one colour. */
    async isBlank(css: string) {
      const script = `const [css, png, done] = arguments;
        const { x, y, width, height } = document.querySelector(css).getBoundingClientRect();
        const picture = Object.assign(new Image(), { src: 'data:image/png;base64,' + png });
        picture.decode().then(() => {
          const context = new OffscreenCanvas(width, height - 4).getContext('2d');
          context.drawImage(picture, -x, -y - 2);
          const { data } = context.getImageData(0, 0, width, height - 4);
          done(new Set(new Uint32Array(data.buffer)).size === 1);
        });`;
      return send<boolean>('/execute/async', { script, args: [css, await send('/screenshot')] });
    },
    async close() {
      if (session) await send('', undefined, 'DELETE').catch(() => undefined);
      driver.stop();
      proxy.server.close().closeAllConnections();
      app.close();
      await company.end();
    },
  };

  try {
    const alwaysMatch = { proxy: { proxyType: 'manual', httpProxy: `127.0.0.1:${proxy.port}` } };
    session = `/${(await send<{ sessionId: string }>('', { capabilities: { alwaysMatch } })).sessionId}`;
    await send('/window/rect', { width: 447, height: 882 }); // the narrowest window that it allows
  } catch (error) {
    await browser.close();
    throw error;
  }
  return browser;
}
