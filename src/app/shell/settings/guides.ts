import type { PlatformName } from '../../core/platform/platform';

/** A screen of the phone on the way to a system setting. */
export interface GuideStep {
  /** Translation key of the name of what to tap. */
  label: string;
  /** Type of the screen. "account" is the start page of an app store, with the user's picture. */
  kind: 'account' | 'apps' | 'links' | 'switches' | 'choices';
  /** Index of the row or app to tap. */
  at?: number;
  icon?: string;
}

export interface Guide {
  /** Translation key of the guide's title. */
  title: string;
  text: string;
  steps?: GuideStep[];
  /** Whether the steps begin on the app's page in the phone's settings. */
  opensSettings?: boolean;
}

const batterySteps: GuideStep[] = [
  { label: 'x.battery', kind: 'links', at: 3, icon: 'battery' },
  { label: 'x.backgroundUsage', kind: 'switches', at: 0, icon: 'battery' },
  { label: 'x.unrestricted', kind: 'choices', at: 1 },
];

const androidUpdateSteps: GuideStep[] = [
  { label: 'x.yourAccount', kind: 'account' },
  { label: 'u.settings', kind: 'links', at: 3, icon: 'settings' },
  { label: 'x.networkPreferences', kind: 'links', at: 1, icon: 'wifi' },
  { label: 'x.autoUpdateApps', kind: 'choices', at: 0 },
];

const iosUpdateSteps: GuideStep[] = [
  { label: 'u.settings', kind: 'apps', at: 7, icon: 'settings' },
  { label: 'x.appStore', kind: 'links', at: 2, icon: 'store' },
  { label: 'x.appUpdates', kind: 'switches', at: 1, icon: 'download' },
];

/** The guides for a platform, by the name under which each is opened. */
export function guidesFor(platform: PlatformName): Partial<Record<string, Guide>> {
  const calendar = { title: 'st.syncWithGoogleCalendar', text: 'st.googleCalendarInfo' };
  const title = 'st.automaticUpgrading';
  if (platform !== 'android') {
    return {
      calendar,
      upgrade: { title, text: 'st.setUpAutomaticUpdating', steps: iosUpdateSteps },
    };
  }
  return {
    calendar,
    upgrade: { title, text: 'st.instructionUpdating', steps: androidUpdateSteps },
    battery: {
      title: 'st.batteryOptimization',
      text: 'st.disableBatteryOptimization',
      steps: batterySteps,
      opensSettings: true,
    },
  };
}
