// Part of the app's interface, not used by its screens.

/** Error for an expected condition that ends a chain of work. Error logs leave it out. */
export class GenericError extends Error {
  override readonly name = 'GenericError';
}
