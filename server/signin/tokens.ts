/** Signed tokens (JWT, HS256). */
import { createHmac, timingSafeEqual } from 'node:crypto';

/**
 * This runs before `encode` is reached in the text, which works because function declarations are
 * hoisted.
 */
const header = encode({ alg: 'HS256', typ: 'JWT' });

function encode(part: object): string {
  return Buffer.from(JSON.stringify(part)).toString('base64url');
}

function signature(content: string, secret: string): Buffer {
  return createHmac('sha256', secret).update(content).digest();
}

export function signToken(claims: object, secret: string): string {
  const content = `${header}.${encode(claims)}`;
  return `${content}.${signature(content, secret).toString('base64url')}`;
}

/** Reads the claims of a token; undefined if it wasn't signed with this secret. */
export function readToken<T>(token: string, secret: string): T | undefined {
  // A token has exactly three parts. An empty one has no claims and a fourth part lands in `rest`;
  // both give undefined.
  const [head, claims, signed, ...rest] = token.split('.');
  if (!claims || !signed || rest.length) return undefined;
  const given = Buffer.from(signed, 'base64url');
  const right = signature(`${head}.${claims}`, secret);
  // The lengths come first because `timingSafeEqual` throws on unequal ones. The claims are parsed
  // only after this check, and their expiry is left to the caller.
  if (given.length !== right.length || !timingSafeEqual(given, right)) return undefined;
  return JSON.parse(Buffer.from(claims, 'base64url').toString());
}
