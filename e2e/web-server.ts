/*
 * Answers HTTP requests from a folder of built files on a free local port. The request handler
 * reads isAway and isCached from the returned object on each request, so a caller can change them
 * while the server runs. The server lasts until close is called.
 */
import { existsSync, readFileSync, statSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { extname, join, normalize } from 'node:path';
import { gzipSync } from 'node:zlib';

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.woff2': 'font/woff2',
};
const packed = new Set(['.css', '.html', '.js', '.json', '.svg']);

export interface AppServer {
  url: string;
  /** Whether the server leaves every request without an answer. */
  isAway: boolean;
  /** Whether the browser may cache the scripts, whose names change with their content. */
  isCached: boolean;
  close(): void;
}

/** Serves a built app as a web server would: compressed, and index.html for every address of the app's own. */
export async function serveApp(folder: string): Promise<AppServer> {
  const zipped = new Map<string, Buffer>();
  const server = createServer((request, response) => {
    // The socket is dropped without a status, so the browser sees a failed connection and not an
    // HTTP error.
    if (app.isAway) return void request.socket.destroy();
    const { pathname } = new URL(request.url ?? '/', 'http://localhost');
    const asked = join(folder, normalize(decodeURIComponent(pathname)));
    const isFile = existsSync(asked) && statSync(asked).isFile();
    // /estimator/task/70014 has no extension and gets index.html, while a missing /old.js gets 404
    // instead of a page that would fail as a script.
    if (!isFile && extname(asked)) return void response.writeHead(404).end();
    const file = isFile ? asked : join(folder, 'index.html');
    const type = extname(file);
    response.setHeader('Content-Type', types[type] ?? 'application/octet-stream');
    if (app.isCached && type === '.js') {
      response.setHeader('Cache-Control', 'max-age=31536000, immutable');
    }
    if (!packed.has(type)) return void response.end(readFileSync(file));
    // The zipped copy is kept as long as the server, so a file rebuilt meanwhile is still sent as
    // it was first.
    if (!zipped.has(file)) zipped.set(file, gzipSync(readFileSync(file)));
    response.setHeader('Content-Encoding', 'gzip').end(zipped.get(file));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const app: AppServer = {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    isAway: false,
    isCached: false,
    close() {
      server.close();
      // close() alone waits for connections that are in use; this ends them at once.
      server.closeAllConnections();
    },
  };
  return app;
}
