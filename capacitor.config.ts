import { existsSync, readFileSync } from 'node:fs';
import type { CapacitorConfig } from '@capacitor/cli';

/** Settings of the plugins. Live updates are built in once `LiveUpdate` stands here. */
const plugins: CapacitorConfig['plugins'] = {};

const read = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : '');

/** All plugins but those that the project isn't set up for: without Firebase's file, they end the app. */
function includePlugins(isSetUp: { push: boolean; crashReports: boolean }): string[] {
  const optional: Record<string, boolean> = {
    '@capacitor/push-notifications': isSetUp.push,
    '@capacitor-firebase/crashlytics': isSetUp.crashReports,
    '@capawesome/capacitor-live-update': !!plugins?.['LiveUpdate'],
  };
  const packages = Object.keys(JSON.parse(read('package.json')).dependencies);
  return packages.filter((name) => /capacitor|^@capgo\//.test(name) && (optional[name] ?? true));
}

const androidHasFirebase = existsSync('android/app/google-services.json');
// The file must be a part of the Xcode project; lying in its folder isn't enough.
const iosHasFirebase = read('ios/App/App.xcodeproj/project.pbxproj').includes('GoogleService-Info');

const config: CapacitorConfig = {
  appId: 'beta.quorvin.app',
  appName: 'Quorvin',
  webDir: 'dist',
  plugins,
  android: {
    // Without it, positions stop after five minutes in the background.
    useLegacyBridge: true,
    includePlugins: includePlugins({
      push: androidHasFirebase,
      crashReports:
        androidHasFirebase && read('android/app/build.gradle').includes('firebase.crashlytics'),
    }),
  },
  ios: { includePlugins: includePlugins({ push: iosHasFirebase, crashReports: iosHasFirebase }) },
};

export default config;
