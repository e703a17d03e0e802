/** A plain HTML page of the company's server. */
import type { Context } from 'hono';
import { html } from 'hono/html';

/** Makes a page. Values that the `html` tag inserts are escaped. */
export function page(c: Context, title: string, content: ReturnType<typeof html>, status = 200) {
  // The cast only satisfies Hono's type, which wants a known status code; the number that the
  // caller gave is sent, so 404 stays 404. `c.html` below takes up this status and the header.
  c.status(status as 200);
  // Keeps browsers from showing the page inside a frame of any site. The policy says nothing about
  // styles: a `default-src` or `style-src` added here would block the inline `<style>` below
  // unless it allowed it.
  c.header('Content-Security-Policy', "frame-ancestors 'none'");
  // The title goes in twice as a plain string and is escaped both times. `content` was made by the
  // `html` tag, so it goes in as markup; callers have to build it with that tag, which escapes the
  // values in it.
  return c.html(
    html`<!doctype html>
      <html lang="en">
        <head>
          <meta charset="utf-8" />
          <meta name="viewport" content="width=device-width" />
          <meta name="color-scheme" content="light dark" />
          <title>${title}</title>
          <style>
            body {
              max-width: 40rem;
              margin: 0 auto;
              padding: 2rem 1rem;
              font:
                1rem/1.5 system-ui,
                sans-serif;
              overflow-wrap: anywhere;
            }
            article {
              padding-block: 1rem;
              border-top: 1px solid #8886;
              white-space: pre-line;
            }
            dl {
              display: grid;
              grid-template-columns: minmax(7rem, 1fr) fit-content(60%);
              gap: 0 1rem;
              margin: 0;
              padding-block: 0.5rem;
              border-top: 1px solid #8886;
            }
            dd {
              margin: 0;
              font-weight: 600;
              text-align: end;
            }
            dd + dd {
              grid-column: 1 / -1;
              font-weight: 400;
              text-align: start;
              white-space: pre-line;
            }
            img {
              max-width: 100%;
            }
            input,
            button {
              display: block;
              min-height: 2.75rem;
              margin-block: 0.25rem 1rem;
              padding-inline: 1rem;
              font: inherit;
            }
          </style>
        </head>
        <body>
          <h1>${title}</h1>
          ${content}
        </body>
      </html>`,
  );
}
