import type { TokenClaims } from '../../../server/signin/records';

/** Reads the user's data from an access token; null when the text isn't one. */
export function readClaims(token: string): TokenClaims | null {
  try {
    // the middle part is base64 in either alphabet, its text UTF-8
    const base64 = token.split('.')[1].replace(/-/g, '+').replace(/_/g, '/');
    const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
    const claims = JSON.parse(new TextDecoder().decode(bytes)) as TokenClaims;
    return claims.exp && claims.user_id ? claims : null;
  } catch {
    return null;
  }
}

export function isExpired(token: string): boolean {
  return (readClaims(token)?.exp ?? 0) < Date.now() / 1000;
}
