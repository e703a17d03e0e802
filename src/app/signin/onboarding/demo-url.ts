/** Address of the page where a demo is booked, with parameters that say where the visitor comes from. */
export function demoUrl(page: string, medium: string): string {
  const url = new URL(page);
  url.searchParams.set('utm_source', 'app');
  url.searchParams.set('utm_medium', medium);
  url.searchParams.set('utm_campaign', 'demo');
  return url.href;
}
