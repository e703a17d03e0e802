/** The development company server, as `npm start` runs it. Settings come from the environment. */
import { join } from 'node:path';
import { startServer } from './server.ts';

const { PORT, HOST, DEV_AIDS, PUBLIC_URL, OTHER_BUILD_URL } = process.env;

const { url } = await startServer({
  port: Number(PORT || 3000),
  host: HOST || undefined,
  data: join(import.meta.dirname, '../data'),
  devAids: DEV_AIDS === '1',
  publicUrl: PUBLIC_URL || undefined,
  otherBuildUrl: OTHER_BUILD_URL || undefined,
});
console.log(url);
