/*
 * Runs the real Capacitor command line in a temporary copy of the project and checks the phone
 * projects that come out. Each test adds a platform, reads the generated files, then changes
 * something by hand and syncs. The second run must keep what is there and link the plugins that
 * the change allows. Paths are relative to the working directory, so the tests have to start in
 * the root of the repository.
 */
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import * as fs from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join, resolve } from 'node:path';
import { test, type TestContext } from 'node:test';
import { promisify } from 'node:util';

/** Makes a fresh clone with a build, in which the real `cap` runs. */
function clone(t: TestContext) {
  const root = fs.mkdtempSync(join(tmpdir(), 'quorvin-phone-'));
  t.after(() => fs.rmSync(root, { recursive: true }));
  const read = (file: string) => fs.readFileSync(join(root, file), 'utf8');
  const write = (file: string, text: string) => fs.writeFileSync(join(root, file), text);
  for (const name of ['package.json', 'capacitor.config.ts', 'tools/phone']) {
    fs.cpSync(name, join(root, name), { recursive: true });
  }
  // A link spares copying all packages. Windows lets ordinary users create a junction, but not
  // always a symbolic link; other systems ignore the type.
  fs.symlinkSync(resolve('node_modules'), join(root, 'node_modules'), 'junction');
  fs.mkdirSync(join(root, 'dist'));
  write('dist/index.html', '<head></head>');

  // The folder of the running Node comes first, so a script that cap starts as plain "node" gets
  // this same version.
  const env = { ...process.env, PATH: dirname(process.execPath) + delimiter + process.env['PATH'] };
  const cli = resolve('node_modules/@capacitor/cli/bin/capacitor');
  const cap = (...args: string[]) =>
    promisify(execFile)(process.execPath, [cli, ...args], { cwd: root, env });
  const names = (pattern: string) => fs.globSync(pattern, { cwd: root });
  return { cap, read, write, names };
}

test('an Android project gets its permissions, and Firebase only once it is set up', async (t) => {
  const { cap, read, write, names } = clone(t);
  const manifestFile = 'android/app/src/main/AndroidManifest.xml';
  const linked = () => read('android/capacitor.settings.gradle');
  await cap('add', 'android');
  const manifest = read(manifestFile);
  for (const name of ['ACCESS_FINE_LOCATION', 'CAMERA', 'RECORD_AUDIO', 'MODIFY_AUDIO_SETTINGS']) {
    assert.ok(
      manifest.includes(`<uses-permission android:name="android.permission.${name}"`),
      name,
    );
  }
  assert.doesNotMatch(manifest, /Cleartext/);
  // a picture of the template's would be shown instead, or clash with ours
  assert.deepEqual(names('android/app/src/main/res/**/*.png'), []);
  // The s flag lets the dots cross line ends, so the three plugins must appear in this order, on
  // whichever lines.
  assert.match(linked(), /sqlite.*background-geolocation.*printer/s);
  assert.doesNotMatch(linked(), /crashlytics|push|live-update/);

  // An empty object will do, as the test needs the file only to be present.
  write('android/app/google-services.json', '{}');
  await cap('sync');
  // Equality of the whole text shows that a second run declares nothing twice.
  assert.equal(read(manifestFile), manifest);
  assert.match(linked(), /push/);
  assert.doesNotMatch(linked(), /crashlytics/); // its Gradle plugin is still missing
});

test('an iOS project gets its descriptions and version, and keeps what was added by hand', async (t) => {
  const { cap, read, write } = clone(t);
  const [plistFile, projectFile] = [
    'ios/App/App/Info.plist',
    'ios/App/App.xcodeproj/project.pbxproj',
  ];
  const linked = () => read('ios/App/CapApp-SPM/Package.swift');
  await cap('add', 'ios');
  const plist = read(plistFile);
  for (const name of ['Camera', 'Microphone', 'PhotoLibrary', 'LocationAlwaysAndWhenInUse']) {
    // The \w demands a first character of text, so a key with an empty string fails.
    assert.match(plist, new RegExp(`<key>NS${name}UsageDescription</key>\\s*<string>\\w`));
  }
  assert.match(plist, /UIBackgroundModes<\/key>\s*<array>\s*<string>location</);
  // Matches a target that does not begin with 17, so a single one left at another version fails
  // the test.
  assert.doesNotMatch(read(projectFile), /DEPLOYMENT_TARGET = (?!17)/);
  assert.match(linked(), /\.iOS\(\.v17\)/);
  assert.doesNotMatch(linked(), /Crashlytics|Push|LiveUpdate/);

  // The $& puts the matched text back, so the new mode stands before location and both remain.
  const byHand = plist.replace('<string>location', '<string>remote-notification</string>$&');
  write(plistFile, byHand);
  write(projectFile, `${read(projectFile)}/* GoogleService-Info.plist in Resources */\n`);
  await cap('sync');
  assert.equal(read(plistFile), byHand);
  assert.match(linked(), /Crashlytics.*Push/s);
});
