import type { PlatformName } from '../../core/platform/platform';

/** One screen of the phone on the way to a setting of the system. */
export interface GuideStep {
  /** Key of the name of what is to be tapped. */
  label: string;
  /** What the screen consists of. "account" is a store's front page with the user's picture on it. */
  kind: 'account' | 'apps' | 'links' | 'switches' | 'choices';
  /** Which row or app is to be tapped, and its icon. */
  at?: number;
  icon?: string;
}

export interface Guide {
  /** Keys of texts. */
  title: string;
  text: string;
  steps?: GuideStep[];
  /** Its steps begin on the app's page in the phone's settings. */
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

/** The guides that there are on a platform, by the names of their views. */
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
