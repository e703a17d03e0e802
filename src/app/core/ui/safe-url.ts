const loadable = /^(https?|blob|capacitor|file):|^data:(image\/|application\/pdf[;,])/i;

/**
 * The address as the page may load it into a frame, a picture or an embedded document; an empty text when it is of
 * another kind. Plain https addresses are fetched afresh each time.
 */
export function loadableUrl(address: unknown, now = Date.now()): string {
  if (typeof address !== 'string' || !address || !loadable.test(absolute(address))) return '';
  return /^https:/i.test(address) && !address.includes('?') ? `${address}?${now}` : address;
}

function absolute(address: string): string {
  try {
    return new URL(address, document.baseURI).href;
  } catch {
    return '';
  }
}
