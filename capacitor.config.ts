import type { CapacitorConfig } from '@capacitor/cli';

const config: CapacitorConfig = {
  appId: 'beta.quorvin.app',
  appName: 'Quorvin',
  webDir: 'dist',
};

export default config;
