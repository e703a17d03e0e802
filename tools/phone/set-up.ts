/**
 * Writes permissions, icon and the lowest iOS version into the phone projects, which aren't in the repository.
 * Capacitor runs it in each `cap add`, `cap sync` and `cap run`. It may run any number of times, and keeps what was
 * added by hand. The folders `android/` and `ios/` beside this file are copied over the projects.
 */
import { cpSync, existsSync, globSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

const LOWEST_IOS = 17;

/**
 * Permissions of the Android app. Printing and the system's photo picker need none. The background tracker's plugin
 * declares those of its service.
 */
const ANDROID_PERMISSIONS = {
  ACCESS_COARSE_LOCATION: '',
  ACCESS_FINE_LOCATION: '',
  CAMERA: '',
  RECORD_AUDIO: '',
  // The web view asks for this one together with the microphone, and refuses to record without it.
  MODIFY_AUDIO_SETTINGS: '',
  POST_NOTIFICATIONS: '',
  // For saving into "Download".
  READ_EXTERNAL_STORAGE: 'android:maxSdkVersion="29" ',
  WRITE_EXTERNAL_STORAGE: 'android:maxSdkVersion="29" ',
};

/**
 * Hardware that is declared optional. A permission makes its hardware a requirement, and the store would hide the app
 * from tablets that lack it.
 */
const OPTIONAL_HARDWARE = {
  camera: '',
  'camera.autofocus': '',
  microphone: '',
  location: '',
  // The background position's plugin requires it.
  'location.gps': 'tools:node="replace" ',
};

/** Texts in which the app tells why it needs each permission. iOS ends an app that uses one without such a text. */
const IOS_USAGE = {
  NSCameraUsageDescription: 'Quorvin takes photos and videos of trees and jobs.',
  NSMicrophoneUsageDescription: 'Quorvin records voice notes and the sound of videos.',
  NSPhotoLibraryUsageDescription: 'Quorvin adds the photos that you pick to your work.',
  NSPhotoLibraryAddUsageDescription: 'Quorvin saves the photos that you choose to your library.',
  NSLocationWhenInUseUsageDescription:
    'Quorvin shows your position on the map, and shares it with your company while you work.',
  NSLocationAlwaysAndWhenInUseUsageDescription:
    'Quorvin shares your position with your company while you work, also when the app is not on screen.',
  NSLocalNetworkUsageDescription: 'Quorvin connects to a company server on this network.',
};

function edit(file: string, change: (text: string) => string): void {
  writeFileSync(file, change(readFileSync(file, 'utf8')));
}

/**
 * Replaces a part of a project's file. Fails when that part isn't there, as after a change of Capacitor's templates.
 */
function replace(text: string, place: RegExp, by: string): string {
  if (text.search(place) < 0) throw new Error(`The phone project has no ${place}`);
  return text.replace(place, by);
}

function copyOver(platform: string, replaced: string[]): void {
  for (const path of globSync(replaced)) rmSync(path);
  cpSync(join(import.meta.dirname, platform), platform, { recursive: true });
}

function setUpAndroid(): void {
  const main = 'android/app/src/main';
  copyOver('android', [
    `${main}/res/drawable*/splash.png`,
    `${main}/res/mipmap-*/ic_launcher*.png`,
  ]);

  edit(`${main}/AndroidManifest.xml`, (xml) => {
    const declare = (tag: string, name: string, more: string) => {
      if (xml.includes(`android:name="${name}"`)) return;
      xml = replace(xml, /<\/manifest>/, `    <${tag} android:name="${name}" ${more}/>\n$&`);
    };
    for (const [name, more] of Object.entries(ANDROID_PERMISSIONS)) {
      declare('uses-permission', `android.permission.${name}`, more);
    }
    for (const [name, more] of Object.entries(OPTIONAL_HARDWARE)) {
      declare('uses-feature', `android.hardware.${name}`, `android:required="false" ${more}`);
    }
    if (!xml.includes('xmlns:tools=')) {
      xml = replace(xml, /<manifest\b/, '$& xmlns:tools="http://schemas.android.com/tools"');
    }
    if (!xml.includes('android:dataExtractionRules=')) {
      const noBackup = [
        'android:allowBackup="false"',
        'android:fullBackupContent="false"',
        'android:dataExtractionRules="@xml/data_extraction_rules"',
      ];
      xml = replace(xml, /android:allowBackup="\w+"/, noBackup.join('\n        '));
    }
    return xml;
  });
}

function setUpIos(): void {
  copyOver('ios', ['ios/App/App/Assets.xcassets/Splash.imageset/*.png']);

  // Capacitor then takes the version for Package.swift from here.
  edit('ios/App/App.xcodeproj/project.pbxproj', (project) =>
    replace(project, /(IPHONEOS_DEPLOYMENT_TARGET = )[\d.]+/g, `$1${LOWEST_IOS}.0`),
  );

  edit('ios/App/App/Info.plist', (plist) => {
    const add = (key: string, value: string) => {
      if (plist.includes(`<key>${key}</key>`)) return;
      plist = replace(plist, /<\/dict>\s*<\/plist>/, `\t<key>${key}</key>\n\t${value}\n$&`);
    };
    for (const [key, text] of Object.entries(IOS_USAGE)) {
      add(key, '<string></string>');
      plist = replace(plist, new RegExp(`(<key>${key}</key>\\s*<string>)[^<]*`), `$1${text}`);
    }
    // The development server has no https. Addresses on the internet still need it.
    add(
      'NSAppTransportSecurity',
      '<dict>\n\t\t<key>NSAllowsLocalNetworking</key>\n\t\t<true/>\n\t</dict>',
    );
    add('UIBackgroundModes', '<array>\n\t</array>');
    if (plist.includes('<string>location</string>')) return plist;
    const modes = /<key>UIBackgroundModes<\/key>\s*<array>/;
    return replace(plist, modes, '$&\n\t\t<string>location</string>');
  });
}

if (existsSync('android')) setUpAndroid();
if (existsSync('ios')) setUpIos();
