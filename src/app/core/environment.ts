import { isDevMode } from '@angular/core';

// The settings stand under `define` in angular.json; `ng build --define NAME='"value"'` replaces one.
declare const SETTING_COMPANY_ADDRESS: string;
declare const SETTING_APP: string;
declare const SETTING_GOOGLE_MAPS: string;
declare const SETTING_CAPTCHA_SITE_KEY: string;
declare const SETTING_CAPTCHA_SCRIPT: string;
declare const SETTING_ANDROID_STORE: string;
declare const SETTING_IOS_STORE: string;
declare const SETTING_SITE: string;
declare const SETTING_WEB_DOMAIN: string;
declare const SETTING_PRIVACY_POLICY: string;
declare const SETTING_TERMS: string;
declare const SETTING_DEMO: string;
declare const SETTING_VIDEO: string;
declare const SETTING_MAPS: string;
declare const SETTING_MAP_STYLES: string;
declare const SETTING_SUPPORT_EMAIL: string;
declare const SETTING_SUPPORT_PHONE: string;
declare const SETTING_PUSH: boolean;
declare const SETTING_CRASH_REPORTS: boolean;
declare const SETTING_LIVE_UPDATES: boolean;
declare const SETTING_MIXPANEL_TOKEN: string;

/** The constants of this build. */
export const environment = {
  production: !isDevMode(),
  /** Version of the web bundle: shown to the user and sent with every request. */
  web_version: '2.0.11',
  /** The build channel, which the server gets when the company is checked at sign-in. */
  app: SETTING_APP,
  /** Whether users sign in by a company ID, which names the server. Otherwise they type the server's address. */
  forceCompany: true,
  /** Address of a company's server, with "{company}" for its ID. */
  company_address: SETTING_COMPANY_ADDRESS,
  androidAppStoreUrl: SETTING_ANDROID_STORE,
  iosAppStoreUrl: SETTING_IOS_STORE,
  /** The product's web site, without a closing slash. */
  site: SETTING_SITE,
  /**
   * Domain of the companies' own pages, each on a host named after the company. Links to them in messages open in the
   * app.
   */
  web_domain: SETTING_WEB_DOMAIN,
  privacyPolicy: SETTING_PRIVACY_POLICY,
  terms: SETTING_TERMS,
  /** Address of the page where a visitor books a demo. */
  demo: SETTING_DEMO,
  /** Address of a video file that presents the product. */
  video: SETTING_VIDEO,
  google_maps: SETTING_GOOGLE_MAPS,
  /** Address of the map provider's web services. */
  maps_url: SETTING_MAPS,
  /** Address of the folder that holds the map styles light.json, dark.json and satellite.json. */
  map_styles_url: SETTING_MAP_STYLES,
  /** E-mail address and phone number for users who can't sign in. */
  support: { email: SETTING_SUPPORT_EMAIL, phone: SETTING_SUPPORT_PHONE },
  captcha: { siteKey: SETTING_CAPTCHA_SITE_KEY, script: SETTING_CAPTCHA_SCRIPT },
  /** Whether the phone app has been set up for push notifications. */
  push: SETTING_PUSH,
  crashReports: SETTING_CRASH_REPORTS,
  liveUpdates: SETTING_LIVE_UPDATES,
  /** Token of the analytics service; without one there are no analytics. */
  mixpanel_token: SETTING_MIXPANEL_TOKEN,
};
