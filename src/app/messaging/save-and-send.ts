/**
 * Saves something that a message follows. `send` is called as soon as the device has the save, before that leaves: so the
 * message outlasts the end of the app too. It gets whether the save succeeds, or waits.
 */
export async function saveAndSend<T>(
  save: (onStored: () => void) => Promise<T>,
  send: (saved: Promise<boolean>) => void,
  isSaved: (result: T) => boolean = Boolean,
): Promise<T> {
  let isBegun = false;
  const begin = () => {
    if (!isBegun) send(saved);
    isBegun = true;
  };
  const saving = save(begin);
  const saved = saving.then(isSaved, () => false);
  // a full device may have been unable to store the save
  if (await saved) begin();
  return saving;
}
