/** The Netherlands Antilles have left their dial code to Curaçao, and have no flag any more. */
export const regionOf = (code: string) => (code === 'AN' ? 'CW' : code);

/** The address of a country's flag among the app's files. */
export const flagOf = (code: string) => `assets/flags/${regionOf(code).toLowerCase()}.svg`;
