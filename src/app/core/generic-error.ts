/** Ends a chain of work on a condition that was to be expected: whoever logs errors leaves these out. */
export class GenericError extends Error {
  override readonly name = 'GenericError';
}
