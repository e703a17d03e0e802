// What a new user has answered, in the device's store.
export const ONBOARDING_KEY = 'onboarding_passed';
export const LOCATION_CONSENT_KEY = 'allow_getting_my_location';
