/*
 * Gathers the four media domains in one list, so that their routes can be registered together.
 */
import type { Domain } from '../core/domain.ts';
import { filesDomain } from './files.ts';
import { libraryDomain } from './library.ts';
import { paintDomain } from './paint.ts';
import { uploadsDomain } from './uploads.ts';

export const mediaDomains: Domain[] = [filesDomain, uploadsDomain, paintDomain, libraryDomain];
