/** Whether a write has failed for lack of room, by the error messages of browsers, SQLite, Android and iOS. */
export function isStorageFull(error: unknown): boolean {
  const { name, message } = (error ?? {}) as Partial<Error>;
  return /quota|disk is full|SQLITE_FULL|ENOSPC|no space|enough space/i.test(`${name} ${message}`);
}
