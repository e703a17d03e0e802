/** Files that people have sent. Whoever knows the address of one may read it. */
import { etag, RETAINED_304_HEADERS } from 'hono/etag';
import { type Domain, Refusal } from './domain.ts';

const kinds = [
  { extension: 'jpg', type: 'image/jpeg', start: 'ffd8ff' },
  { extension: 'png', type: 'image/png', start: '89504e470d0a1a0a' },
];

/** What a file is: its first bytes say so, whatever its name claims. */
export function kindOf(bytes: Uint8Array): (typeof kinds)[number] | undefined {
  const start = Buffer.from(bytes.subarray(0, 8)).toString('hex');
  return kinds.find((kind) => start.startsWith(kind.start));
}

export const filesDomain: Domain = {
  routes(app, { store }) {
    // a picture may be edited under its address: browsers keep it, and ask whether it is still the same
    app.use(
      '/uploads/*',
      etag({ retainedHeaders: [...RETAINED_304_HEADERS, 'access-control-allow-origin'] }),
    );
    app.get('/uploads/:path{.+}', (c) => {
      const bytes = store.contents(`uploads/${c.req.param('path')}`);
      if (!bytes) throw new Refusal(404, 'There is no such file');
      return c.body(bytes, 200, {
        'Cache-Control': 'no-cache',
        'Content-Type': kindOf(bytes)?.type ?? 'application/octet-stream',
        'X-Content-Type-Options': 'nosniff',
      });
    });
  },
};
