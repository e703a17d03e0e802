/** The address of a country's flag among the app's files. */
export const flagOf = (code: string) => `assets/flags/${code.toLowerCase()}.svg`;
