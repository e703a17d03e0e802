import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'beta.quorvin.app',
  appName: 'Quorvin',
  webDir: 'dist',
  // Without this, the background tracker's positions stop reaching the page after five minutes.
  android: { useLegacyBridge: true },
};

export default config;
