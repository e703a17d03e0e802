import { md5 as md5Bytes } from '@noble/hashes/legacy.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';

/** Makes the MD5 digest of a text, in hexadecimal. It names documents on the server and protects nothing. */
export const md5 = (text: string): string => bytesToHex(md5Bytes(utf8ToBytes(text)));
