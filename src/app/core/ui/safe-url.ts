const loadable = /^(https?|blob|capacitor|file):|^data:(image\/|application\/pdf[;,])/i;

/**
 * Returns an address that is safe to load into a frame, a picture or an embedded document; an empty text for any other
 * kind. Plain https addresses get a parameter that bypasses the cache.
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
